import { useEffect } from 'react'
import { backendClient } from '@/lib/backend/client'
import { useAuth } from '@/providers/auth/auth'
import { router, useFocused } from '@/router/router'
import LaterScreen from '@/ui/later/LaterScreen'
import { PlainSignIn } from './plain-sign-in'

/** Signed-in people go on to their chats; the others sign in here. */
export default function Start() {
  const { loading, profile } = useAuth()
  const focused = useFocused()
  useEffect(() => {
    if (profile && focused) router.replace('/(tabs)/chats')
  }, [profile, focused])
  if (loading || profile) return null
  return backendClient ? <PlainSignIn /> : <LaterScreen />
}
