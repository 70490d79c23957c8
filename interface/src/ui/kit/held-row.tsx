import { createContext, type Ref, useContext, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { CustomItemComponentProps } from 'virtua'
import { StopContext } from './stop-context'

/** So many rows on each side of the one with the focus stay with it: the next keys lead there. */
const BESIDE = 2

export const HoldContext = createContext<(index: number, row: HTMLElement) => void>(() => {})

/** A row that hasn't been measured is only transparent: a hidden one can't take the focus. */
export function HeldRow({ ref, index, style, children }: CustomItemComponentProps) {
  const hold = useContext(HoldContext)
  const { visibility, ...given } = style
  // The list takes no pointer while it scrolls: a press right after the wheel would be lost halfway.
  const place = { ...given, pointerEvents: 'auto' as const }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears of the focus in it
    <div
      ref={ref as Ref<HTMLDivElement>}
      style={visibility === 'hidden' ? { ...place, opacity: 0 } : place}
      onFocus={event => hold(index, event.currentTarget)}
    >
      {children}
    </div>
  )
}

/**
 * Keeps the row with the focus in the page, however far a virtual list is scrolled. The list draws its items as
 * `HeldRow` inside a `HoldContext` with the `hold` given here. `at` is the row's index, or -1.
 */
export function useHeldRow(keys: readonly string[]) {
  const stop = useContext(StopContext)
  const [held, setHeld] = useState<string>()
  const row = useRef<HTMLElement>(null)
  const latest = useRef(keys)
  const [hold] = useState(() => (index: number, element?: HTMLElement) => {
    if (element) row.current = element
    setHeld(latest.current.at(index))
  })
  const at = useMemo(() => (held === undefined ? -1 : keys.indexOf(held)), [keys, held])

  useLayoutEffect(() => {
    latest.current = keys
  })
  useLayoutEffect(() => {
    if (!stop) return
    stop.reach = end => flushSync(() => hold(end === 'first' ? 0 : -1))
    return () => void delete stop.reach
  }, [stop, hold])

  const keepMounted = useMemo(() => {
    if (at < 0) return undefined
    const near = Array.from({ length: 2 * BESIDE + 1 }, (_, i) => at - BESIDE + i)
    return near.filter(index => index >= 0 && index < keys.length)
  }, [at, keys.length])
  return { hold, keepMounted, at, row }
}
