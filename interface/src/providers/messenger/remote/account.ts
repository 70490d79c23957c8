import { revokeOtherSessions } from '@/lib/accounts/other-sessions'
import type { AccountApi } from '@/lib/messenger/areas/account'
import type { Remote } from './core/remote'

const ignore = () => {}

export const account = ({ db }: Remote) =>
  ({
    revokeOtherDevices: keepPushTokens => revokeOtherSessions(db, keepPushTokens),
    touchPresence: () => void db.rpc('touch_presence').then(ignore, ignore),
  }) satisfies Partial<AccountApi>
