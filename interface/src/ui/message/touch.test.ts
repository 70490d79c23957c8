// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { holdSeek, releaseSeek } from '@/lib/seek-hold'
import { followTouch } from './touch'

const row = document.body.appendChild(document.createElement('div'))
// A swipe captures the pointer on the row; here the call need do nothing.
row.setPointerCapture = () => {}
const heard: string[] = []

const at = (type: string, x: number, y = 0, part: PointerEventInit = {}) =>
  new PointerEvent(type, {
    clientX: x,
    clientY: y,
    pointerId: 1,
    isPrimary: true,
    pointerType: 'touch',
    bubbles: true,
    ...part,
  })

function press(part?: PointerEventInit) {
  followTouch(at('pointerdown', 0, 0, part), row, {
    longPress: () => heard.push('menu'),
    reply: () => heard.push('reply'),
    onSwipe: held => heard.push(held ? 'hold' : 'free'),
  })
}
/**
 * Sent to the row, these bubble up to the window, where `followTouch` listens.
 */
const move = (x: number, y?: number) => row.dispatchEvent(at('pointermove', x, y))
const lift = (type = 'pointerup') => row.dispatchEvent(at(type, 0))

beforeEach(() => {
  vi.useFakeTimers()
  // Emptied in place, since the callbacks push to this same array.
  heard.length = 0
})
afterEach(() => vi.useRealTimers())

it('answers nothing when the finger is taken away', () => {
  press()
  // The pull is 90 × (1 − 1 / (100 / 90 + 1)), about 47, which is past 34 and arms the reply. The
  // cancel still drops it.
  move(-100)
  lift('pointercancel')
  expect(heard).toEqual(['hold', 'free'])
  expect(row.style.getPropertyValue('--pull')).toBe('0px')
})

it('stays while something inside is dragged sideways', () => {
  holdSeek()
  press()
  move(-100)
  lift()
  expect(heard).toEqual([])
  // The hold outlives a press, so it is let go for the tests that follow.
  releaseSeek()
})

it('takes neither two fingers nor a slanting one for a swipe', () => {
  press()
  // The second finger ends the first one's press and starts none, so the move after it finds no
  // listener.
  press({ isPrimary: false, pointerId: 2 })
  move(-100)
  press()
  // 50 across is not more than 1.2 × 42 = 50.4, so no swipe begins. It is beyond the 8 of a steady
  // finger, though, which stops the long press too.
  move(-50, 42)
  vi.advanceTimersByTime(1000)
  lift()
  expect(heard).toEqual([])
})

it('looks pressed before it opens the menu, and not for a mouse', () => {
  press({ pointerType: 'mouse' })
  vi.advanceTimersByTime(1000)
  expect([heard, row.dataset.touch]).toEqual([[], undefined])
  press()
  vi.advanceTimersByTime(80)
  expect(row.dataset.touch).toBe('pressed')
  // 80 + 200 reaches the 280 of a long press, which also clears the pressed look.
  vi.advanceTimersByTime(200)
  expect([heard, row.dataset.touch]).toEqual([['menu'], undefined])

  const inside = row.appendChild(document.createElement('button'))
  inside.onclick = () => heard.push('pressed')
  // Lifting after the menu opened sets a catcher for the click that follows, so this first click
  // isn't heard.
  lift()
  inside.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  // A new press removes the catcher. Without `longPress` the wait changes nothing, and the second
  // click gets through.
  followTouch(at('pointerdown', 0), row, {})
  vi.advanceTimersByTime(1000)
  lift()
  inside.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  expect(heard).toEqual(['menu', 'pressed'])
})
