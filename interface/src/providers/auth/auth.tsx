import { createContext, type ReactNode, useContext } from 'react'
import { backendClient } from '@/lib/backend/client'
import { readStoredSession } from '@/lib/backend/session'
import type { Profile } from '@/lib/messenger/records/person'
import { storage } from '@/lib/storage/storage'
import { createStore, useStore } from '@/lib/store'
import { endSession, followSession } from './session'

export type AuthValue = {
  /** Nobody knows yet who is signed in. */
  loading: boolean
  profile: Profile | null
}

const demo: Profile = {
  id: 'demo-user',
  velmoId: 'demo',
  displayName: 'Velmo',
  avatarColor: '#2E9C6B',
}

/** What a test may ask for under `velmo.demo.auth`; without it the demo person is signed in. */
const states: Record<string, AuthValue> = {
  loading: { loading: true, profile: null },
  nobody: { loading: false, profile: null },
}

/** Until there is a sign-in, this store is all that is known of the person. */
export const demoAuth = createStore<AuthValue>(
  states[storage.get('velmo.demo.auth') ?? ''] ?? { loading: false, profile: demo },
)

if (backendClient) followSession(backendClient, demoAuth)

/**
 * Signs out of every account on this device, with or without a network. True once none of them has a session
 * stored here any more.
 */
export async function logoutDevice(): Promise<boolean> {
  if (backendClient) await endSession(backendClient)
  demoAuth.set({ loading: false, profile: null })
  return !readStoredSession()
}

const AuthContext = createContext<AuthValue | null>(null)

export function AuthProvider({ children }: { children: ReactNode }) {
  return <AuthContext value={useStore(demoAuth)}>{children}</AuthContext>
}

export function useAuth(): AuthValue {
  const value = useContext(AuthContext)
  if (!value) throw new Error('useAuth должен вызываться внутри AuthProvider')
  return value
}
