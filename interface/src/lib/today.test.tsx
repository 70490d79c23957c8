// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useByClock } from './today'

const Line = ({ read }: { read: () => string }) => useByClock(read)

test('what the clock changes is written anew right after midnight and each minute', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers({ now: new Date(2030, 4, 5, 23, 57, 20) })
  const seen = Date.now()
  const read = () => `${new Date().getDate()}. ${Math.floor((Date.now() - seen) / 60_000)} min ago`
  const root = createRoot(document.body)
  act(() => root.render(<Line read={read} />))
  const after = (seconds: number) => {
    act(() => vi.advanceTimersByTime(seconds * 1000))
    return document.body.textContent
  }
  // The steps add up: 159 s lead to 23:59:59, 2 s more to 00:00:01, 600 more to 00:10:01, or 761 s
  // in all and thus 12 full minutes. `act` renders after the clock has moved, so the second line
  // reads 2 minutes.
  expect([0, 159, 2, 600].map(after)).toEqual([
    '5. 0 min ago',
    '5. 2 min ago',
    '6. 2 min ago',
    '6. 12 min ago',
  ])
  act(() => root.unmount())
  // Every tick sets the next timer, so unmounting has to clear the latest one; counted while the
  // timers are still fake.
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
})
