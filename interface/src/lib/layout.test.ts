// @vitest-environment jsdom
import { act, createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { useComposerInsets, useSplitChats, useSplitListWidth, useTabBarSpace, useWideNav } from './layout'

let seen: unknown[] = []
function View() {
  // The order here is that of the expected arrays below.
  seen = [
    useWideNav(),
    useSplitChats(),
    useSplitListWidth(),
    useTabBarSpace(),
    useComposerInsets(true).composerPad,
  ]
  return null
}

it('follows the window, and stays wide a little longer than it takes to become so', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.createElement('div'))
  const resize = (innerWidth: number, innerHeight: number) => {
    act(() => {
      Object.assign(window, { innerWidth, innerHeight })
      dispatchEvent(new Event('resize'))
    })
    return seen
  }
  act(() => root.render(createElement(View)))
  // 42% of 600 is 252, raised to 300. Below the content stay 68 + 12 + 12 = 92, below the composer
  // 12 + 96 = 108.
  expect(resize(600, 820)).toEqual([false, false, 300, 92, 108])
  expect(resize(899, 820)).toEqual([false, true, 360, 92, 108])
  expect(resize(900, 820)).toEqual([true, true, 360, 12, 12])
  // Still wide at 880 only because it was wide before; the order of these sizes matters.
  expect(resize(880, 820)).toEqual([true, true, 360, 12, 12])
  expect(resize(879, 820)).toEqual([false, true, 360, 92, 108])
  // A height of 399 is under both limits, 400 for the navigation and 500 for the split, however
  // wide the window is.
  expect(resize(1000, 399)).toEqual([false, false, 360, 92, 108])
  act(() => root.unmount())
})
