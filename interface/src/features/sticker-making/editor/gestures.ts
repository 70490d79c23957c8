/*
 * Turns pointer and key events into changes of the edit's view or into a hole. Fingers are kept by
 * pointer id; whenever one comes or goes outside of erasing, `restart` notes the view and their
 * grasp, and moves are reckoned from that note, not from the last move. While a hole is being
 * drawn, moves go to it instead.
 */
import type { KeyboardEvent, PointerEvent } from 'react'
import { type Editing, type EditorView, STEP } from './edit'

type Spot = { x: number; y: number }

const NUDGE = 0.02
const ARROWS: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-NUDGE, 0],
  ArrowRight: [NUDGE, 0],
  ArrowUp: [0, -NUDGE],
  ArrowDown: [0, NUDGE],
}

/** Runs `move` for an arrow key, with its step in sides of the square. */
export function byArrows(event: KeyboardEvent, move: (right: number, down: number) => void) {
  const way = ARROWS[event.key]
  if (!way || event.ctrlKey || event.metaKey || event.altKey) return
  event.preventDefault()
  // Keeps a parent that listens for arrows too from moving its own thing with the same press.
  event.stopPropagation()
  move(...way)
}

/**
 * The square under fingers or a mouse: one moves the picture or erases, two pinch it. When one of two goes, the other
 * goes on from where the picture is.
 */
export function createGestures(edit: Editing, side: () => number) {
  const fingers = new Map<number, Spot>()
  let held: { view: EditorView; at: Spot; apart: number } | null = null
  let hole: ReturnType<Editing['erase']> | null = null

  function grasp() {
    // A lone finger counts as both, so its distance is 1 before and after and it drags without
    // scaling. Of three, the two that came first count.
    const [one, two = one] = [...fingers.values()]
    if (!one || !two) return null
    return {
      at: { x: (one.x + two.x) / 2, y: (one.y + two.y) / 2 },
      apart: Math.max(1, Math.hypot(one.x - two.x, one.y - two.y)),
    }
  }
  // Without a new start the picture would jump when the middle shifts from between two fingers to
  // one.
  function restart() {
    const now = grasp()
    held = now && { ...now, view: edit.state.get().view }
  }
  const spotOf = ({ clientX, clientY, currentTarget }: PointerEvent): Spot => {
    const { left, top } = currentTarget.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top }
  }
  function end({ pointerId }: PointerEvent) {
    if (!fingers.delete(pointerId)) return
    hole?.end()
    hole = null
    restart()
  }

  return {
    onPointerDown(event: PointerEvent) {
      // Further fingers are not even noted during a hole, so the one that draws it is also the one
      // that ends it.
      if (event.button !== 0 || hole) return
      edit.select(null)
      // Moves go on arriving when the finger leaves the square.
      event.currentTarget.setPointerCapture(event.pointerId)
      fingers.set(event.pointerId, spotOf(event))
      if (edit.state.get().erasing && fingers.size === 1) hole = edit.erase(spotOf(event), side())
      else restart()
    },
    onPointerMove(event: PointerEvent) {
      if (!fingers.has(event.pointerId)) return
      fingers.set(event.pointerId, spotOf(event))
      if (hole) return hole.to(spotOf(event))
      const now = grasp()
      if (!now || !held) return
      // From 80 to 160 apart doubles the held scale; the place follows just the middle's way, in
      // sides of the square.
      edit.see({
        scale: (held.view.scale * now.apart) / held.apart,
        x: held.view.x + (now.at.x - held.at.x) / side(),
        y: held.view.y + (now.at.y - held.at.y) / side(),
      })
    },
    onPointerUp: end,
    onPointerCancel: end,
    onKeyDown(event: KeyboardEvent) {
      const { view } = edit.state.get()
      byArrows(event, (right, down) => edit.see({ ...view, x: view.x + right, y: view.y + down }))
      if (event.key === '+' || event.key === '=') edit.zoom(STEP)
      if (event.key === '-') edit.zoom(1 / STEP)
    },
  }
}
