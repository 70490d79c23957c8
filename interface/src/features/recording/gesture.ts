/** How far the finger has gone from where it came down; up and left are negative. */
export type Offset = { x: number; y: number }

export const LOCK_DISTANCE = 72
const CANCEL_DISTANCE = 130
/** Leftward by so much more than up or down. */
const CANCEL_AXIS = 1.5
const DEAD_ZONE = 8
const STOLEN_LEFT = 24
const EARLY_TAP_MS = 300
const SLOP = 28

const isLeft = ({ x, y }: Offset, least: number) => -x >= least && -x > Math.abs(y) * CANCEL_AXIS

/** It has left the button before the hold began. */
export const isMissed = ({ x, y }: Offset) => Math.hypot(x, y) > SLOP

/** What a slide of the held button decides. */
export function heldStep(by: Offset): 'lock' | 'cancel' | null {
  if (-by.y >= LOCK_DISTANCE && -by.y > Math.abs(by.x)) return 'lock'
  return isLeft(by, CANCEL_DISTANCE) ? 'cancel' : null
}

/** A touch that the system takes loses no recording, unless it was about to be thrown away. */
export const stolenStep = (by: Offset): 'lock' | 'cancel' => (isLeft(by, STOLEN_LEFT) ? 'cancel' : 'lock')

/** A tap records on without the finger. */
export const releaseStep = (heldMs: number): 'lock' | 'send' => (heldMs < EARLY_TAP_MS ? 'lock' : 'send')

/** Where the button follows the finger: only up or left, and no further than that counts. */
export function buttonOffset({ x, y }: Offset): Offset {
  const up = Math.max(0, -y)
  const left = Math.max(0, -x)
  if (Math.hypot(x, y) <= DEAD_ZONE) return { x: 0, y: 0 }
  if (up > Math.abs(x)) return { x: 0, y: -Math.min(up, LOCK_DISTANCE) }
  return left > Math.abs(y) ? { x: -Math.min(left, CANCEL_DISTANCE), y: 0 } : { x: 0, y: 0 }
}
