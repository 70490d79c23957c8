// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, it, vi } from 'vitest'
import { seekHeld } from '@/lib/seek-hold'
import { SideScroller } from './SideScroller'

const page = document.body.appendChild(document.createElement('div'))
/**
 * A plain event with one entry in changedTouches passes for a touch by one finger. It must bubble,
 * as the handlers sit on the scroller around the paragraph.
 */
const touch = (type: string) =>
  act(() =>
    page
      .querySelector('p')!
      .dispatchEvent(Object.assign(new Event(type, { bubbles: true }), { changedTouches: [0] })),
  )

beforeEach(() => vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true))

it.each(['touchend', 'touchcancel', 'unmount'])('keeps the message in place from touch to %s', end => {
  // jsdom has no layout and reports widths of 0, so the content has to be made wider than its box
  // by hand.
  vi.spyOn(Element.prototype, 'scrollWidth', 'get').mockReturnValue(500)
  const root = createRoot(page)
  act(() =>
    root.render(
      <SideScroller>
        <p />
      </SideScroller>,
    ),
  )
  // Two fingers go down and one is lifted: the hold must last until the other is gone too.
  touch('touchstart')
  touch('touchstart')
  touch('touchend')
  expect(seekHeld()).toBe(true)
  if (end !== 'unmount') touch(end)
  else act(() => root.unmount())
  expect(seekHeld()).toBe(false)
  act(() => root.unmount())
  vi.restoreAllMocks()
})

it('leaves a message alone whose code fits', () => {
  const root = createRoot(page)
  act(() =>
    root.render(
      <SideScroller>
        <p />
      </SideScroller>,
    ),
  )
  // Both widths are 0 here, which counts as fitting, so the touch takes no hold.
  touch('touchstart')
  expect(seekHeld()).toBe(false)
  act(() => root.unmount())
})
