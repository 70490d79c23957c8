import { type MouseEvent, useCallback, useEffect, useRef } from 'react'
import type { Reaction } from '@/lib/messenger/records/message'

export const DOUBLE_TAP_MS = 300
export const DOUBLE_TAP_SLOP = 24

/** Presses by key have no place: not a number. */
export type Tap = { at: number; x: number; y: number }

/** Whether this tap and the one before make a double tap, and what to keep for the next one. */
export function quickTap(before: Tap | undefined, tap: Tap): { double: boolean; next?: Tap } {
  const passed = before ? tap.at - before.at : -1
  const far = before ? Math.hypot(tap.x - before.x, tap.y - before.y) : 0
  const double = passed >= 0 && passed <= DOUBLE_TAP_MS && !(far > DOUBLE_TAP_SLOP)
  return double ? { double } : { double, next: tap }
}

/** The press handler for whatever answers to a double tap; none without a handler. */
export function useQuickTap(onDouble: (() => void) | undefined) {
  const latest = useRef(onDouble)
  const kept = useRef<Tap>(undefined)
  useEffect(() => {
    latest.current = onDouble
  })
  const press = useCallback(({ pageX, pageY, detail }: MouseEvent) => {
    const [x, y] = detail > 0 ? [pageX, pageY] : [Number.NaN, Number.NaN]
    const { double, next } = quickTap(kept.current, { at: Date.now(), x, y })
    kept.current = next
    if (double) latest.current?.()
  }, [])
  return onDouble && press
}

/**
 * What a quick reaction will do to a message: take my own away, put a new one, or nothing, as I have `limit` already.
 */
export function quickReactionMove(
  reactions: readonly Reaction[],
  emoji: string,
  limit = Number.POSITIVE_INFINITY,
): 'take' | 'put' | 'full' {
  const mine = reactions.filter(reaction => reaction.mine)
  const same = mine.filter(reaction => reaction.emoji === emoji)
  if (same.some(({ sticker }) => !sticker)) return 'take'
  return same.length > 0 || mine.length < limit ? 'put' : 'full'
}
