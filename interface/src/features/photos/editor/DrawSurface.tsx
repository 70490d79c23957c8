/*
 * Turns touches on the photo into markup. `beginGesture` decides what a touch does, each move asks
 * that gesture for a shape to preview, and the end hands over to the gesture. The preview goes
 * straight to the draft layer through a ref, at most once per animation frame, without a render of
 * this component.
 */
import { useEffect, useRef } from 'react'
import type { MarkupView, Point } from '../markup/geometry'
import type { Draft } from '../markup/Layers'
import type { MarkupShape } from '../markup/shapes'
import { beginGesture, isFar, type MarkupGesture } from './drawing'
import css from './PhotoEditor.module.css'
import type { Markup } from './use-markup'
import { useTouch } from './use-touch'

type Props = { view: MarkupView; markup: Markup; draft: { current: Draft | null } }

/** Takes what is drawn on the photo. */
export function DrawSurface({ view, markup, draft }: Props) {
  const gesture = useRef<MarkupGesture>(null)
  // Stays true once the touch has gone far, so coming back to the start does not make it a tap
  // again.
  const far = useRef(false)
  const frame = useRef(0)
  const next = useRef<MarkupShape>(null)

  function show(shape: MarkupShape | null) {
    next.current = shape
    // `||=` asks for a frame just when none is pending. Three moves before the next paint store
    // three shapes in `next`, and the last one is drawn.
    frame.current ||= requestAnimationFrame(() => {
      frame.current = 0
      draft.current?.set(next.current)
    })
  }
  // The pending frame is cancelled before the draft is emptied, else it would put the old shape
  // back afterwards.
  function stop() {
    cancelAnimationFrame(frame.current)
    frame.current = 0
    draft.current?.set(null)
  }
  useEffect(() => () => cancelAnimationFrame(frame.current), [])

  const move = (at: Point, start: Point) => {
    far.current ||= isFar(start, at)
    show(gesture.current!.move(at, far.current))
  }
  const touch = useTouch({
    begin(at) {
      far.current = false
      gesture.current = beginGesture(markup, view, at)
      if (!gesture.current) return false
      // Shows something from the first touch on, before any movement.
      move(at, at)
      return true
    },
    move,
    end() {
      stop()
      gesture.current!.end(far.current)
    },
    drop() {
      stop()
      gesture.current!.drop?.()
    },
  })
  return <div className={`${css.surface} ${markup.tool === 'text' ? css.writes : ''}`} {...touch} />
}
