/*
 * Turns a touch of the photo into changes of the markup. beginGesture picks a gesture by the tool
 * and by what lies under the finger; its move then answers a draft to show, and either end or drop
 * closes it. Points come in as pixels of the screen and are turned into the photo's own before
 * they are kept. Erasing changes the shapes at once, whereas the other gestures leave the list
 * alone until the end.
 */
import { haptics } from '@/lib/haptics'
import { type MarkupView, type Point, scaleOf, toSource } from '../markup/geometry'
import { dragPath, StrokeTrace } from '../markup/paths'
import {
  type DragTool,
  MARKER_WIDTHS,
  type MarkupShape,
  PEN_WIDTHS,
  type StrokeShape,
  shapeHit,
  type TextShape,
  textAt,
} from '../markup/shapes'
import type { Markup } from './use-markup'

/** All in pixels of the screen. */
const MOVED = 6
/**
 * Divided by the view's scale before it is compared with shapes, so the finger reaches equally far
 * on the screen at any zoom.
 */
const REACH = 14
const MIN_STEP = 2

/** One touch of the photo, from its beginning to its end. */
export type MarkupGesture = {
  /** Answers what is to be seen of it meanwhile; `far`: it is no tap any more. */
  move: (to: Point, far: boolean) => MarkupShape | null
  end: (far: boolean) => void
  /** Taken away: nothing has happened. */
  drop?: () => void
}

function erasing(markup: Markup, view: MarkupView, start: Point): MarkupGesture {
  // Kept for both ways out: end makes it one undo step for the whole swipe, drop shows it again.
  const before = markup.now()
  let last = start
  /** A quick hand leaves wide gaps between the points that the browser tells. */
  function erase(to: Point) {
    // Fills the gap with points at most REACH apart: a jump of 50 pixels gives 4 steps of 12.5.
    // Without them a fast swipe would pass over thin lines. A touch that hasn't moved still gets
    // one step.
    const steps = Math.max(1, Math.ceil(Math.hypot(to.x - last.x, to.y - last.y) / REACH))
    const way = Array.from({ length: steps }, (_, step) => {
      const part = (step + 1) / steps
      return toSource(view, { x: last.x + part * (to.x - last.x), y: last.y + part * (to.y - last.y) })
    })
    last = to
    // Reads the list afresh, since an earlier move of the same swipe may have shortened it
    // already.
    const left = markup.now().filter(shape => !way.some(at => shapeHit(shape, at, REACH / scaleOf(view))))
    if (left.length < markup.now().length) {
      haptics.select()
      markup.show(left)
    }
    return null
  }
  erase(start)
  return {
    move: erase,
    end: () => {
      // Compares the arrays themselves: show is called only when something was hit, so a swipe
      // through nothing leaves the same array and no undo step.
      if (markup.now() !== before) markup.remember(before)
    },
    drop: () => markup.show(before),
  }
}

function movingText(markup: Markup, view: MarkupView, start: Point, label: TextShape): MarkupGesture {
  const from = toSource(view, start)
  let { at } = label
  return {
    move(to, far) {
      if (!far) return null
      const now = toSource(view, to)
      at = { x: label.at.x + now.x - from.x, y: label.at.y + now.y - from.y }
      // The label in the list is hidden while its moved copy is shown as the draft; otherwise both
      // would be seen.
      markup.hide(label.id)
      return { ...label, at }
    },
    end(far) {
      // A tap opens the label for writing. The hiding is left to editText, and closing the entry
      // ends it.
      if (!far) return markup.editText(label)
      markup.hide(null)
      markup.change(label.id, { at })
    },
    drop: () => markup.hide(null),
  }
}

function tracing(markup: Markup, view: MarkupView, start: Point, kind: 'pen' | 'marker'): MarkupGesture {
  const scale = scaleOf(view)
  const width = (kind === 'pen' ? PEN_WIDTHS : MARKER_WIDTHS)[markup.step] / scale
  const trace = new StrokeTrace()
  // The id 0 is for the draft alone: add puts a fresh one in its place.
  const line = (): StrokeShape => ({ id: 0, kind, color: markup.color, width, d: trace.d })
  trace.add(toSource(view, start), 0)
  return {
    move(to) {
      trace.add(toSource(view, to), MIN_STEP / scale)
      return line()
    },
    // Takes no heed of `far`, so a mere tap is added as a stroke too.
    end: () => markup.add(line()),
  }
}

function dragging(markup: Markup, view: MarkupView, start: Point, kind: DragTool): MarkupGesture {
  const width = PEN_WIDTHS[markup.step] / scaleOf(view)
  const from = toSource(view, start)
  let d = ''
  const line = (): StrokeShape => ({ id: 0, kind, color: markup.color, width, d })
  return {
    move(to, far) {
      if (!far) return null
      d = dragPath(kind, from, toSource(view, to), width)
      return line()
    },
    // d is still empty after a tap, so no shape is added.
    end() {
      if (d) markup.add(line())
    },
  }
}

function isInside({ box }: MarkupView, { x, y }: Point) {
  return x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h
}

/** What a touch begins; null: nothing. A text under the finger is taken, whatever the tool. */
export function beginGesture(markup: Markup, view: MarkupView, start: Point): MarkupGesture | null {
  // The eraser comes before the search for a text, so it rubs labels out instead of taking hold of
  // them.
  const { tool, now } = markup
  if (tool === 'eraser') return erasing(markup, view, start)
  const at = toSource(view, start)
  const label = textAt(now(), at, REACH / scaleOf(view))
  if (label) return movingText(markup, view, start, label)
  if (tool === 'pen' || tool === 'marker') return tracing(markup, view, start, tool)
  if (tool !== 'text') return dragging(markup, view, start, tool)
  // A new text has to begin on the photo; the other tools may start beside it.
  if (!isInside(view, start)) return null
  return {
    move: () => null,
    end(far) {
      if (!far) markup.beginText(at, view)
    },
  }
}

export const isFar = (from: Point, to: Point) => Math.hypot(to.x - from.x, to.y - from.y) > MOVED
