import type { BackendClient } from '@/lib/backend/client'

/** Until calls are sealed, a device has no key of its own for them. */
export const forgetDeviceKey = async (_db: BackendClient, _userId: string) => {}
