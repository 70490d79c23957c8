import { createContext, useContext } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'

/** Null outside the provider; read it directly where a view may stand there. */
export const MessengerContext = createContext<MessengerApi | null>(null)

/** A different object after a sign-in, an account switch or a new name: start over with it. */
export function useMessenger(): MessengerApi {
  const api = useContext(MessengerContext)
  if (!api) throw new Error('useMessenger доступен только после входа')
  return api
}
