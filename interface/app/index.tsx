import { useEffect } from 'react'
import { useAuth } from '@/providers/auth/auth'
import { router } from '@/router/router'
import LaterScreen from '@/ui/later/LaterScreen'

/** Signed-in people go on to their chats; the others sign in here. */
export default function Start() {
  const { loading, profile } = useAuth()
  useEffect(() => {
    if (profile) router.replace('/(tabs)/chats')
  }, [profile])
  return loading || profile ? null : <LaterScreen />
}
