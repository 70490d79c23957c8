// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { applyWebStyle, paintScrollbars } from './page-style'
import { useScrollbarInset } from './scrollbar-inset'

const read = (element: HTMLElement, name: string) => element.style.getPropertyValue(name)

// The brightness of the text picks the scheme: about 239 for the first colour lies above the limit
// of 140, about 24 for the second below it. The third is no seven-character hex colour, so it gets
// the grey bars and the light scheme.
test.each([
  ['#EAF0F8', 'rgba(234, 240, 248, 0.3)', 'dark'],
  ['#0E1A2B', 'rgba(14, 26, 43, 0.3)', 'light'],
  ['rgba(255,255,255,0.9)', 'rgba(128, 138, 160, 0.3)', 'light'],
])('text in %s gives bars in %s on a %s page', (text, bar, scheme) => {
  paintScrollbars(text)
  const root = document.documentElement
  expect([read(root, '--velmo-bar'), read(root, '--velmo-scheme')]).toEqual([bar, scheme])
})

test('the page is styled once, however often it is asked for', () => {
  applyWebStyle()
  // Only the growth between two calls counts, so style elements from elsewhere do no harm.
  const { length } = document.querySelectorAll('style')
  applyWebStyle()
  expect(document.querySelectorAll('style')).toHaveLength(length)
})

type Scroller = { current: HTMLElement | null }

function Chat({ scroller }: { scroller: Scroller }) {
  useScrollbarInset(scroller, { top: 56.4, bottom: 80, inverted: true })
  return null
}

test('the bar of an upside-down list swaps its ends, and waits for a list that comes later', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const list = document.createElement('div')
  const scroller: Scroller = { current: null }
  // The ref is still empty when the effect first runs, so the inset can only arrive through the
  // hook's timed retries; that is why the check below polls.
  await act(async () => createRoot(document.createElement('div')).render(<Chat scroller={scroller} />))
  scroller.current = list
  await expect.poll(() => read(list, '--velmo-bar-top')).toBe('80px')
  expect(read(list, '--velmo-bar-bottom')).toBe('56px')
})
