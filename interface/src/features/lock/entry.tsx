import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isLocked, startAppLock, useAppLock } from '@/lib/lock/lock'
import { later } from '@/lib/timers'
import { catchBack } from '@/router/router'
import { useReduceMotion } from '@/theme/motion'
import { lazyScreen, lazyView } from '@/ui/kit/lazy-view'
import { LockCover } from '@/ui/lock/LockCover'
import { DesktopFrame } from '@/ui/shell/DesktopFrame'
import css from './entry.module.css'
import { LEAVING_MS } from './turn'

// The lock stands over every screen. What opens in a layer of its own, a sheet or a dialog, rests until the code
// is in (`AppModal`), so there is one lock screen and nothing above it but its own question and a call.

/** Whoever knows their code doesn't wait for the pad: it gets the keys that were pressed before it came. */
function ComingLock() {
  useLayoutEffect(() => {
    const pressed: Event[] = []
    const hear = (event: Event) => void pressed.push(event)
    addEventListener('keydown', hear)
    return () => {
      removeEventListener('keydown', hear)
      // The pad draws between two digits.
      pressed.forEach((event, n) => void later(n, () => isLocked() && dispatchEvent(event)))
    }
  }, [])
  return <LockCover />
}

const LockScreen = lazyView<{ leaving: boolean }>(
  () => import('./LockScreen').then(({ LockScreen }) => LockScreen),
  ComingLock,
)

/** The route `passcode`. */
export const PasscodeScreen = lazyScreen(() =>
  import('./PasscodeScreen').then(({ PasscodeScreen }) => PasscodeScreen),
)

export function AppLockWatcher() {
  useEffect(() => startAppLock(), [])
  return null
}

/**
 * Nothing of the page is drawn or reached by keyboard meanwhile but a call that runs, and then the focus is back where
 * it was.
 */
function useHiddenPage(hidden: boolean, call: boolean) {
  const focused = useRef<HTMLElement>(null)
  useLayoutEffect(() => void document.documentElement.toggleAttribute('data-call', call), [call])
  useLayoutEffect(() => {
    document.documentElement.toggleAttribute('data-locked', hidden)
    if (hidden) {
      focused.current = document.activeElement as HTMLElement | null
      focused.current?.blur()
    }
    // In a cleanup React would take it away again.
    else focused.current?.focus({ preventScroll: true })
  }, [hidden])
}

type Phase = 'up' | 'leaving' | 'gone'

/** The lock screen shows that the code was right before it goes. */
function usePhase(): Phase {
  const { enabled, locked, call } = useAppLock()
  const still = useReduceMotion()
  const up = locked && !call
  const [phase, setPhase] = useState<Phase>(up ? 'up' : 'gone')
  const mayLinger = enabled && !locked && !call && !still
  if (up && phase !== 'up') setPhase('up')
  if (!up && phase === 'up') setPhase(mayLinger ? 'leaving' : 'gone')
  if (phase === 'leaving' && !mayLinger) setPhase('gone')
  useEffect(() => {
    if (phase === 'leaving') return later(LEAVING_MS, () => setPhase('gone'))
  }, [phase])
  return up ? 'up' : phase
}

export function AppLockLayer() {
  const { locked, covered, call } = useAppLock()
  const phase = usePhase()
  useHiddenPage(locked, call)
  const up = phase === 'up'
  // Whoever can't see the page doesn't move in it.
  useLayoutEffect(() => (up ? catchBack(() => true) : undefined), [up])
  if (phase === 'gone' && !covered) return null
  const leaving = phase === 'leaving'
  return (
    <div className={css.layer} data-leaving={leaving || undefined}>
      <DesktopFrame>{phase === 'gone' ? <LockCover /> : <LockScreen leaving={leaving} />}</DesktopFrame>
    </div>
  )
}
