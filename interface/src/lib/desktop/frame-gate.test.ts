/*
 * Drives the frame gate on fake timers, with a made-up page whose frames come 16 ms after they are
 * asked for. `openPage` lets the gate replace the page's frame functions and hands back the page
 * with switches for window state and focus. Tests call those functions through the page, since
 * that is where the gate puts its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WindowState } from './bridge'
import { gateFrames } from './frame-gate'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function openPage(state: WindowState = 'shown') {
  const listeners: Record<string, () => void> = {}
  let tell = (_: WindowState) => {}
  const page = {
    requestAnimationFrame: (run: FrameRequestCallback) =>
      Number(setTimeout(() => run(performance.now()), 16)),
    cancelAnimationFrame: (id: number) => clearTimeout(id),
    document: { hasFocus: () => true },
    addEventListener: (name: string, run: () => void) => {
      listeners[name] = run
    },
  } as unknown as Window
  gateFrames(page, {
    windowState: () => state,
    onWindowState: callback => {
      tell = callback
      return () => {}
    },
  })
  return {
    page,
    tell: (next: WindowState) => tell(next),
    focus: () => listeners.focus!(),
    blur: () => listeners.blur!(),
  }
}

test('frames asked for off screen wait, and run in their order in one frame when the window is back', () => {
  const { page, tell } = openPage('hidden')
  const ran: string[] = []
  const failed = vi.fn()
  page.requestAnimationFrame(time => {
    ran.push(`a ${time}`)
    // `dropped` is already in the copy that the flush walks through, so a cancel from an earlier
    // callback of the same frame must still keep it from running.
    page.cancelAnimationFrame(dropped)
  })
  page.requestAnimationFrame(() => {
    throw new Error('a broken animation')
  })
  const dropped = page.requestAnimationFrame(() => ran.push('dropped'))
  const early = page.requestAnimationFrame(() => ran.push('cancelled while hidden'))
  page.requestAnimationFrame(time => ran.push(`b ${time}`))
  page.cancelAnimationFrame(early)
  tell('background')
  vi.advanceTimersByTime(60_000)
  expect(ran).toEqual([])

  const shownAt = performance.now()
  tell('shown')
  // The gate throws a callback's error again from a timer of its own, so `b` still runs and the
  // error comes out here.
  try {
    vi.advanceTimersByTime(20)
  } catch (error) {
    failed(error)
  }
  expect(ran).toEqual([`a ${shownAt + 16}`, `b ${shownAt + 16}`])
  expect(failed).toHaveBeenCalledWith(new Error('a broken animation'))
})

test('a loop runs at full rate with focus and about eight times a second without', () => {
  const { page, focus, blur } = openPage()
  let frames = 0
  const loop = () => {
    frames += 1
    page.requestAnimationFrame(loop)
  }
  const during = (ms: number) => {
    const before = frames
    vi.advanceTimersByTime(ms)
    return frames - before
  }
  loop()
  expect(during(1600)).toBe(100)
  blur()
  // The frame asked for before the blur still comes after 16 ms; then each takes 125 + 16 = 141
  // ms, which makes 12 in 1600 ms.
  expect(during(1600)).toBeLessThanOrEqual(13)
  focus()
  expect(during(1600)).toBeGreaterThanOrEqual(99)
})
