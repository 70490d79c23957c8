import type { MessengerApi } from '@/lib/messenger/api'
import type { Profile } from '@/lib/messenger/records/person'

/** The messenger on the backend for a signed-in person. Null: this build knows none. */
export const createRemoteApi = (_profile: Profile): MessengerApi | null => null
