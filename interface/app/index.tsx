import { useEffect } from 'react'
import { StartScreen } from '@/features/account/entry'
import { useAuth } from '@/providers/auth/auth'
import { router, stack, useSegments } from '@/router/router'
import { topOf } from '@/router/stack'

/** Signed-in people go on to their chats; the others sign in here. */
export default function Start() {
  const { profile } = useAuth()
  // What opens over this screen may still be loading, or have come a moment ago, and must not be replaced.
  const inFront = useSegments().length === 0
  useEffect(() => {
    if (profile && inFront && topOf(stack.get()).route === 'index') router.replace('/(tabs)/chats')
  }, [profile, inFront])
  return <StartScreen />
}
