/*
 * Turns a downward drag at the top of a scroller into a refresh. One lasting touchstart listener
 * opens a gesture with its own AbortController, whose move and end listeners go together when it
 * is over. The distance lives in a local variable and is written straight to the DOM, so pulling
 * renders nothing.
 */
import {
  type CSSProperties,
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
} from 'react'
import styles from './PullRefresh.module.css'
import { Spinner } from './Spinner'
import { TabStop } from './TabStop'

/** The list follows the finger by half; from here on letting go refreshes it. */
const ENOUGH = 56
/**
 * In pixels of the list, which the finger reaches after 192 of its own.
 */
const FURTHEST = 96
const STEADY = 8

type Props = {
  /** What scrolls. */
  ref?: Ref<HTMLDivElement>
  refreshing: boolean
  onRefresh: () => void
  className?: string
  style?: CSSProperties
  children: ReactNode
}

/** A scrolling list that a finger at its top pulls down to refresh. `usePullRefresh` has what it asks for. */
export function PullRefresh({ ref, refreshing, onRefresh, className = '', style, children }: Props) {
  const scroller = useRef<HTMLDivElement>(null)
  const refresh = useEffectEvent(onRefresh)
  useImperativeHandle(ref, () => scroller.current!)

  useEffect(() => {
    const area = scroller.current!
    const listening = new AbortController()
    area.addEventListener('touchstart', start, { passive: true, signal: listening.signal })

    function start({ touches }: TouchEvent) {
      const [finger] = touches
      // A pull begins with a single finger and only where the list has nothing left to scroll up.
      if (!finger || touches.length > 1 || area.scrollTop > 0) return
      const touch = new AbortController()
      let way = 0

      const put = (next: number) => {
        way = next
        area.toggleAttribute('data-pulled', way > 0)
        area.style.translate = way ? `0 ${way}px` : ''
        area.parentElement!.style.setProperty('--pulled', String(Math.min(1, way / ENOUGH)))
      }
      const move = (event: TouchEvent) => {
        const now = event.touches[0]!
        const down = now.clientY - finger.clientY
        // Only an undecided gesture is tested; once `way` is set, the pull keeps the finger.
        if (!way && (down < STEADY || down < Math.abs(now.clientX - finger.clientX) || !event.cancelable)) {
          // Undecided below a few pixels; anything else is for the list or a row.
          if (Math.hypot(down, now.clientX - finger.clientX) >= STEADY) touch.abort()
          return
        }
        event.preventDefault()
        // At least 1, so that moving back up doesn't make the gesture undecided again. A finger
        // 120 pixels down gives 60, enough to refresh.
        put(Math.max(1, Math.min(FURTHEST, down / 2)))
      }
      const end = ({ type }: TouchEvent) => {
        touch.abort()
        // A cancelled touch never refreshes, however far it came.
        const enough = type === 'touchend' && way >= ENOUGH
        put(0)
        if (enough) refresh()
      }
      const { signal } = touch
      // `preventDefault` has no effect in a passive listener, and the list would scroll along.
      area.addEventListener('touchmove', move, { passive: false, signal })
      area.addEventListener('touchend', end, { signal })
      area.addEventListener('touchcancel', end, { signal })
    }
    return () => listening.abort()
  }, [])

  return (
    <div className={styles.frame} data-refreshing={refreshing || undefined}>
      <span className={styles.spinner}>
        <Spinner size={24} />
      </span>
      <TabStop main scrolls ref={scroller} className={`${styles.scroller} ${className}`} style={style}>
        {children}
      </TabStop>
    </div>
  )
}
