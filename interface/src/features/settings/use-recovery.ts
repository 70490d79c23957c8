import { backendClient } from '@/lib/backend/client'
import { hasRecoveryPhrase } from '@/providers/auth/credentials'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'

const followed = createFollowed<boolean>({ ask: () => hasRecoveryPhrase() })

/** Whether nothing would open the account without its access code; false until that is sure. The demo has no codes. */
export const useRecoveryMissing = () => useFollowed(followed).value === false && backendClient !== null
