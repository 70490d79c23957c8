import { accountHere } from '@/lib/messenger/account-scope'
import { useAuth } from '@/providers/auth/auth'

const NOBODY = 'local'

/** Whose documents are shown. */
export const useSpaceOwner = (): string => useAuth().profile?.id ?? NOBODY

/** Whoever typed now, right after the page has opened, would write to nobody's documents. */
export function useOwnerAwaited(): boolean {
  const { profile, loading } = useAuth()
  return loading && !profile
}

/** The same for what is no view. */
export const spaceOwner = (): string => accountHere() ?? NOBODY
