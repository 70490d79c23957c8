import { accountHere } from '@/lib/messenger/account-scope'
import { useAuth } from '@/providers/auth/auth'

const NOBODY = 'local'

/** Whose documents are shown. */
export const useSpaceOwner = (): string => useAuth().profile?.id ?? NOBODY

/** The same for what is no view. */
export const spaceOwner = (): string => accountHere() ?? NOBODY
