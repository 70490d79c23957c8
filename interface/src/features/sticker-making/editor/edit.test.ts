/*
 * Drives the editor's state with made-up fingers and checks the view, holes, texts and tool
 * parameters that come of it. `begin` joins a fresh edit to its gestures over a fake square with
 * its corner at 0, 0, so client coordinates are pixels of the square. The 400 by 200 picture fills
 * the square's width and lies from 100 to 300 down, and the expected fractions rest on that.
 */
import type { PointerEvent } from 'react'
import { expect, it } from 'vitest'
import { createEdit, strokeFor, TEXT_COLORS } from './edit'
import { createGestures } from './gestures'

const SIDE = 400
const cutout = { id: 'c', uri: 'data:', width: 400, height: 200 }

function begin() {
  const edit = createEdit()
  edit.measure({ width: 400, height: 200 })
  const square = {
    getBoundingClientRect: () => ({ left: 0, top: 0 }),
    setPointerCapture() {},
  }
  const gestures = createGestures(edit, () => SIDE)
  const finger = (pointerId: number) => {
    // Holds just what the gestures read; `button` has to be 0, as a press with another one is
    // ignored.
    const at = (clientX: number, clientY: number) =>
      ({ pointerId, clientX, clientY, button: 0, currentTarget: square }) as unknown as PointerEvent
    return {
      down: (x: number, y: number) => gestures.onPointerDown(at(x, y)),
      move: (x: number, y: number) => gestures.onPointerMove(at(x, y)),
      up: () => gestures.onPointerUp(at(0, 0)),
    }
  }
  return { edit, now: edit.state.get, one: finger(1), two: finger(2) }
}

it('two fingers pinch, and the one that stays drags on from there', () => {
  const { now, one, two } = begin()
  one.down(100, 200)
  two.down(180, 200)
  two.move(260, 200)
  // The fingers go from 80 to 160 apart, so the scale doubles; their middle goes from 140 to 180,
  // and 40 / 400 is 0.1.
  expect(now().view).toEqual({ scale: 2, x: 0.1, y: 0 })
  one.up()
  expect(now().view).toEqual({ scale: 2, x: 0.1, y: 0 })
  two.move(300, 240)
  expect(now().view).toEqual({ scale: 2, x: 0.2, y: 0.1 })
  two.move(5000, -5000)
  expect(now().view).toEqual({ scale: 2, x: 2, y: -2 })
})

it('holes are drawn in parts of the picture, however long one scribbles', () => {
  const { edit, now, one } = begin()
  edit.toggleEraser()
  one.down(200, 200)
  one.move(201, 201)
  // The move of 1.4 pixels is under the spacing of 3 and adds no point.
  expect(now().strokes).toEqual([{ size: 26 / 200, points: [[0.5, 0.5]] }])
  for (let x = 200; x <= 300; x += 4) one.move(x, 200)
  one.up()
  expect(now().strokes[0]!.points).toEqual([
    [0.5, 0.5],
    [0.75, 0.5],
  ])
  one.down(100, 150)
  // Far more moves than a stroke may have points: unless it is thinned on the way, it stops short
  // of its last row at y = 224.
  for (let n = 0; n < 3000; n++) one.move(100 + (n % 40) * 5, 150 + Math.floor(n / 40))
  one.up()
  const [, scribble] = now().strokes
  expect(scribble!.points.length).toBeLessThanOrEqual(600)
  expect(scribble!.points.at(-1)![1]).toBeCloseTo((150 + 74 - 100) / 200, 1)
  edit.undoErasing()
  expect(now().strokes.length).toBe(1)
})

it('texts are trimmed, kept short, and go when nothing is left of them', () => {
  const { edit, now } = begin()
  edit.write(null, '   ')
  expect(now().texts).toEqual([])
  // The emoji takes two UTF-16 units, which makes 81, so it goes as a whole instead of being
  // split.
  edit.write(null, ` ${'a'.repeat(79)}😀 `)
  const { id, text } = now().texts[0]!
  expect([text, now().selected]).toEqual(['a'.repeat(79), id])
  const sizes = (factor: number) =>
    Array.from({ length: 14 }, () => {
      edit.resize(id, factor)
      return now().texts[0]!.size
    })
  // 0.13 * 1.15^7 is 0.3458; the eighth step would give 0.398 and is held at 0.35.
  expect(sizes(1.15).slice(6, 8)).toEqual([expect.closeTo(0.3458, 4), 0.35])
  expect(sizes(1 / 1.15).at(-1)).toBe(0.05)
  edit.place(id, -3, 0.4)
  expect(now().texts[0]).toMatchObject({ x: 0, y: 0.4 })
  edit.write(id, ' ')
  expect([now().texts, now().selected]).toEqual([[], null])
  expect(TEXT_COLORS.filter(color => strokeFor(color) === '#FFFFFF')).toEqual(['#111111'])
})

it('the tools hear of an outline only where something was cut away', () => {
  const { edit, now, one } = begin()
  expect([edit.isTouched(), edit.params()]).toMatchObject([
    false,
    { outline: false, cutout: null, erase: [] },
  ])
  edit.toggleEraser()
  one.down(133, 177)
  one.up()
  // A mere tap leaves a hole of one point: 133 / 400 across and (177 - 100) / 200 down.
  expect(edit.params()).toMatchObject({ outline: true, erase: [{ size: 0.13, points: [[0.3325, 0.385]] }] })
  edit.useCutout(cutout)
  expect([edit.params().cutout, now().strokes, now().view.scale]).toEqual(['c', [], 0.92])
  edit.toggleOutline()
  edit.restore()
  expect([now().outline, now().view.scale, edit.isTouched()]).toEqual([false, 1, false])
})
