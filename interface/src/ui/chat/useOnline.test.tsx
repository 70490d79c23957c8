// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it, vi } from 'vitest'
import { useOnline } from './useOnline'

afterEach(() => void vi.useRealTimers())

const Dot = ({ lastSeen }: { lastSeen: string | null }) => (useOnline(lastSeen) ? 'here' : 'gone')

it('lets somebody go a minute and a half after their last sign, without news of them', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  const page = document.createElement('div')
  const root = createRoot(page)
  const show = (secondsAgo: number) =>
    act(() => root.render(<Dot lastSeen={new Date(Date.now() - secondsAgo * 1000).toISOString()} />))
  show(30)
  // 30 seconds and 59 more make 89, still inside the minute and a half.
  act(() => void vi.advanceTimersByTime(59_000))
  expect(page.textContent).toBe('here')
  // Now 91 seconds have passed, which also covers the half second that the hook adds to its wait.
  act(() => void vi.advanceTimersByTime(2000))
  expect(page.textContent).toBe('gone')
  // A newer sign counts at once, without any timer running.
  show(10)
  expect(page.textContent).toBe('here')
  act(() => root.unmount())
  // Unmounting has to cancel the pending wait.
  expect(vi.getTimerCount()).toBe(0)
})
