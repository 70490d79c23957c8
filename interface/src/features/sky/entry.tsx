import { useEffect, useState } from 'react'
import { isLocked } from '@/lib/lock/lock'
import { later } from '@/lib/timers'
import { useFocused } from '@/router/router'
import { lazyScreen, lazyView } from '@/ui/kit/lazy-view'

// One sky for all of Velmo, in which each person may light a star. Whoever does agrees to be named on its public page.

/** The route `sky`. */
export const SkyScreen = lazyScreen(async () => (await import('./SkyScreen')).SkyScreen)

const Invitation = lazyView(async () => (await import('./Invitation')).Invitation)

const SETTLED_MS = 20_000

/** Draws nothing. Once somebody has been in the chats for a while, they may hear of the sky. */
export function SkyInvitation() {
  const focused = useFocused()
  const [due, set] = useState(false)
  useEffect(() => {
    if (focused && !due) return later(SETTLED_MS, () => set(!isLocked()))
  }, [focused, due])
  return due && <Invitation />
}
