/*
 * Shows the strokes as SVG and turns pointer gestures into new lists of strokes. A press opens a
 * gesture, kept in a ref so that moves cause no render, and each move adds points to it in units
 * of the drawing's box. The pen writes its growing path straight into one live element and hands
 * over the finished stroke on release. The eraser instead reports a new list whenever it has taken
 * something.
 */
import { type CSSProperties, memo, type PointerEvent, useEffect, useEffectEvent, useRef } from 'react'
import { haptics } from '@/lib/haptics'
import css from './DrawingSheet.module.css'
import { BOX_WIDTH, boxHeight, type DrawingStroke, erase, strokeColor, strokePath } from './strokes'

/** The pen, or the eraser that lies over it. */
export type Tool = { erases: boolean } & Omit<DrawingStroke, 'p'>

const NARROWEST = 0.6
const WIDEST = 1.6
/** Less than this is a hand that rests. */
const SMALLEST_MOVE = 2

type Props = {
  strokes: readonly DrawingStroke[]
  ratio: number
  tool: Tool
  /** Hears which ratio fills the place. */
  onRatio?: (ratio: number) => void
  /** `goesOn`: still the same gesture. */
  onChange: (strokes: readonly DrawingStroke[], goesOn?: boolean) => void
}

type Gesture = { pointer: number; points: number[]; left: readonly DrawingStroke[]; erased: boolean }

export function Canvas({ strokes, ratio, tool, onRatio, onChange }: Props) {
  const area = useRef<HTMLDivElement>(null)
  const canvas = useRef<SVGSVGElement>(null)
  const live = useRef<SVGPathElement>(null)
  const gesture = useRef<Gesture>(null)

  const measure = useEffectEvent(({ width, height }: DOMRectReadOnly) => {
    // A place without size is skipped, since its ratio would mean nothing. One of 300 by 600 has
    // 0.5 and is reported as 0.6.
    if (width && height) onRatio?.(Math.min(WIDEST, Math.max(NARROWEST, width / height)))
  })
  useEffect(() => {
    const watch = new ResizeObserver(([entry]) => measure(entry!.contentRect))
    watch.observe(area.current!)
    return () => watch.disconnect()
  }, [])

  function add(event: { clientX: number; clientY: number }, now: Gesture) {
    const box = canvas.current!.getBoundingClientRect()
    // On a canvas 500 pixels wide, 100 pixels become 200 units. The scale of the width serves both
    // axes.
    const inBox = (length: number) => Math.round((length * BOX_WIDTH) / box.width)
    const [x, y] = [inBox(event.clientX - box.left), inBox(event.clientY - box.top)]
    const { points } = now
    // The first point counts as its own predecessor, so the eraser already works where it is
    // pressed.
    const [lastX = x, lastY = y] = points.slice(-2)
    if (points.length && Math.abs(x - lastX) + Math.abs(y - lastY) < SMALLEST_MOVE) return
    points.push(x, y)
    if (!tool.erases) return
    const left = erase(now.left, { x: lastX, y: lastY }, { x, y })
    // `erase` gives back the same list when it met nothing, so comparing references is enough.
    if (left === now.left) return
    haptics.select()
    // The first hit of a gesture passes false and begins a new undo step; later ones pass true and
    // replace it.
    onChange(left, now.erased)
    Object.assign(now, { left, erased: true })
  }

  function draw(event: PointerEvent) {
    const now = gesture.current
    if (now?.pointer !== event.pointerId) return
    // A quick hand passes several points between two events.
    const between = event.nativeEvent.getCoalescedEvents?.() ?? []
    for (const each of between.length ? between : [event]) add(each, now)
    if (!tool.erases) live.current!.setAttribute('d', strokePath(now.points))
  }

  function start(event: PointerEvent) {
    if (gesture.current || event.button !== 0) return
    event.preventDefault()
    // Moves keep arriving when the pointer leaves the canvas.
    canvas.current!.setPointerCapture(event.pointerId)
    // `left` is the gesture's own list: several points can be handled before a render brings new
    // `strokes`.
    gesture.current = { pointer: event.pointerId, points: [], left: strokes, erased: false }
    draw(event)
  }

  function end(event: PointerEvent) {
    const now = gesture.current
    if (now?.pointer !== event.pointerId) return
    // Cleared before anything else, because the lost capture that follows a release calls this
    // again and would add the stroke twice.
    gesture.current = null
    live.current!.setAttribute('d', '')
    if (!tool.erases) onChange([...strokes, { p: now.points, c: tool.c, w: tool.w }])
  }

  return (
    <div ref={area} className={css.area}>
      <svg
        ref={canvas}
        className={css.canvas}
        style={{ '--ratio': ratio } as CSSProperties}
        viewBox={`0 0 ${BOX_WIDTH} ${boxHeight(ratio)}`}
        aria-hidden
        onPointerDown={start}
        onPointerMove={draw}
        onPointerUp={end}
        onPointerCancel={end}
        onLostPointerCapture={end}
      >
        <Strokes strokes={strokes} />
        <path ref={live} stroke={strokeColor(tool.c)} strokeWidth={tool.w} />
      </svg>
    </div>
  )
}

const Strokes = memo(({ strokes }: Pick<Props, 'strokes'>) =>
  strokes.map((stroke, at) => <Stroke key={at} {...stroke} />),
)

/**
 * The points of a stroke keep their array, so a new stroke at the end leaves the others
 * unrendered.
 */
const Stroke = memo(({ p, c, w }: DrawingStroke) => (
  <path d={strokePath(p)} stroke={strokeColor(c)} strokeWidth={w} />
))
