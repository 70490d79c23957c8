/*
 * Checks the drawing code without a browser: points through the view matrix and back, path
 * strings, hit tests and text lines. Frames, ovals and arrows come from `dragPath` itself, so a
 * change of its format shows in the hit tests too.
 */
import { expect, it } from 'vitest'
import { type MarkupView, type Turn, toSource, viewMatrix } from './geometry'
import { dragPath, StrokeTrace } from './paths'
import { type MarkupShape, shapeHit, textAt, textLines } from './shapes'

it.each<Turn>([0, 90, 180, 270])('turned by %i degrees, what is drawn stays under the finger', rotation => {
  const box = { x: 30, y: 40, w: 200, h: 100 }
  const view: MarkupView = { width: 400, height: 300, rotation, crop: { x: 50, y: 20, w: 100, h: 50 }, box }
  const finger = { x: 117, y: 81 }
  // At 0 degrees this gives x = 50 + 87 / 2 = 93.5, and the matrix leads back to 2 * 93.5 - 100 +
  // 30 = 117.
  const { x, y } = toSource(view, finger)
  const [a, b, c, d, e, f] = viewMatrix(view)
  expect(a * x + c * y + e + box.x).toBeCloseTo(finger.x)
  expect(b * x + d * y + f + box.y).toBeCloseTo(finger.y)
})

it('rounds a line between its points, and makes a dot of one', () => {
  const trace = new StrokeTrace()
  expect(trace.d).toBe('')
  trace.add({ x: 1.04, y: 2 }, 2)
  expect(trace.d).toBe('M1 2L1.1 2')
  // One pixel is less than the two asked for, so the trace stays as it was.
  expect(trace.add({ x: 2, y: 2 }, 2)).toBe(false)
  trace.add({ x: 11, y: 12 }, 2)
  expect(trace.d).toBe('M1 2L11 12')
  // The point before becomes the control point, and the curve ends halfway to the new one, at 16
  // 7.
  trace.add({ x: 21, y: 2 }, 2)
  expect(trace.d).toBe('M1 2Q11 12 16 7L21 2')
})

const stroke = (kind: 'arrow' | 'rect' | 'ellipse'): MarkupShape => ({
  id: 1,
  kind,
  color: '#FF3B30',
  width: 4,
  d: dragPath(kind, { x: 0, y: 0 }, { x: 100, y: 60 }, 4),
})

// The reach is 3 + 4 / 2 = 5, so 97 touches the frame's side at 100, while an oval's middle is 50
// away from its edge.
it.each([
  ['ellipse', { x: 50, y: 30 }, false],
  ['ellipse', { x: 50, y: 4 }, true],
  ['rect', { x: 50, y: 30 }, false],
  ['rect', { x: 97, y: 30 }, true],
  ['rect', { x: 3, y: 30 }, true],
  ['arrow', { x: 50, y: 30 }, true],
  ['arrow', { x: 50, y: 50 }, false],
] as const)('a finger on the %s at %o: %s', (kind, at, hit) =>
  expect(shapeHit(stroke(kind), at, 3)).toBe(hit),
)

it('finds the uppermost text, also when it was written on a turned photo', () => {
  const at = { x: 100, y: 100 }
  const text = { kind: 'text', color: '#000000', size: 20, at, turn: 90, text: 'wide word' } as const
  const shapes: MarkupShape[] = [{ ...text, id: 1 }, { ...text, id: 2 }, stroke('rect')]
  // Nine letters of size 20 reach 54 to either side along the line and 12 across it; turned by 90,
  // the long way is vertical.
  expect(textAt(shapes, { x: 100, y: 145 }, 0)?.id).toBe(2)
  expect(textAt(shapes, { x: 145, y: 100 }, 0)).toBeUndefined()
  expect(textLines('\n\n  ab  \n')).toEqual(['  ab'])
  expect(textLines(' \n ')).toEqual([])
})
