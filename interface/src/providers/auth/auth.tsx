import { createContext, type ReactNode, useContext } from 'react'
import { backendClient } from '@/lib/backend/client'
import { useStore } from '@/lib/store'
import { startDemo } from './demo'
import { followSession } from './session'
import { type AuthValue, authState } from './state'

// Before the first picture, which then has its person.
if (import.meta.env.VELMO_BACKEND_URL && backendClient) followSession(backendClient)
else startDemo()

const AuthContext = createContext<AuthValue | null>(null)

export function AuthProvider({ children }: { children: ReactNode }) {
  return <AuthContext value={useStore(authState)}>{children}</AuthContext>
}

/** Who is signed in. What changes that stands in `accounts` and `credentials` beside this. */
export function useAuth(): AuthValue {
  const value = useContext(AuthContext)
  if (!value) throw new Error('useAuth должен вызываться внутри AuthProvider')
  return value
}
