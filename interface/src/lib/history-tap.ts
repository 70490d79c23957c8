/** A press on a list of messages that may become a tap. Whatever breaks it, a move or a second finger, it stays broken. */
export type Tap = { x: number; y: number; at: number; broken: boolean }

export const TAP_SLOP = 10

const isNear = (tap: Tap, x: number, y: number) => Math.hypot(x - tap.x, y - tap.y) <= TAP_SLOP

export const tapBegin = (touches: number, x: number, y: number, at: number): Tap => ({
  x,
  y,
  at,
  broken: touches !== 1 || !Number.isFinite(x + y),
})

export function tapMove(tap: Tap | null, touches: number, x: number, y: number): Tap | null {
  if (!tap || tap.broken || (touches === 1 && isNear(tap, x, y))) return tap
  return { ...tap, broken: true }
}

export const tapEnds = (tap: Tap | null, touchesLeft: number, x: number, y: number): boolean =>
  tap !== null && !tap.broken && touchesLeft === 0 && isNear(tap, x, y)

type Open = {
  web: boolean
  keyboardShown: boolean
  panelShown: boolean
  /** When a control in the list last took a press for itself. */
  keptAt: number
  startedAt: number
}

/** What a tap on the history closes. */
export function historyTapActs({ web, keyboardShown, panelShown, keptAt, startedAt }: Open) {
  const free = keptAt < startedAt
  return { keyboard: !web && keyboardShown && free, panel: panelShown && free }
}
