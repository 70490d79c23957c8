// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Pressable } from './Pressable'

let root: Root
let page: HTMLElement
/**
 * Filled in the order the handlers run, so one assertion checks both which ran and how often. It
 * is emptied in place, because the closures from `note` keep this same array.
 */
const pressed: string[] = []
const note = (name: string) => () => void pressed.push(name)

beforeEach(() => {
  // React warns about `act` unless this flag is set.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  pressed.length = 0
  page = document.body.appendChild(document.createElement('div'))
  root = createRoot(page)
})
afterEach(() => {
  // Unmounting inside `act` runs the effect cleanups while the nodes are still in the document.
  act(() => root.unmount())
  page.remove()
  vi.useRealTimers()
})

const find = (label: string) => page.querySelector(`[aria-label="${label}"]`)!
/**
 * A plain MouseEvent has button 0, which Pressable asks of a press, and no `pointerType`, so a
 * `contextmenu` counts as the mouse's.
 */
const fire = (label: string, type: string, more = {}) =>
  act(() =>
    find(label).dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1, ...more })),
  )
/**
 * The click is fired even after a long hold, as a browser may do, so the tests show that it gets
 * swallowed. With `clientX` 0 no move is sent at all.
 */
function click(label: string, ms: number, clientX = 0) {
  fire(label, 'pointerdown')
  if (clientX) fire(label, 'pointermove', { clientX })
  vi.advanceTimersByTime(ms)
  fire(label, 'pointerup')
  fire(label, 'click')
}

it('tells a press from a long press, and runs only one of them', () => {
  act(() =>
    root.render(
      <Pressable
        accessibilityLabel="row"
        onPress={note('press')}
        onLongPress={note('long')}
        delayLongPress={350}
      />,
    ),
  )
  // 100 ms stays under the delay of 350 and 400 ms passes it.
  click('row', 100)
  expect(pressed).toEqual(['press'])
  click('row', 400)
  expect(pressed).toEqual(['press', 'long'])
  click('row', 100)
  expect(pressed).toEqual(['press', 'long', 'press'])
  // Moved away: the start of a drag, not a long press.
  click('row', 400, 30)
  expect(pressed).toEqual(['press', 'long', 'press', 'press'])
})

it('takes the first press after a long one that changed what it does', () => {
  const render = (onLongPress?: () => void) =>
    act(() =>
      root.render(<Pressable accessibilityLabel="row" onPress={note('press')} onLongPress={onLongPress} />),
    )
  render(note('select'))
  // No delay is given here, so the default of 500 ms applies.
  click('row', 900)
  render()
  click('row', 100)
  expect(pressed).toEqual(['select', 'press'])
})

it('does not press what a long press has put under the finger', () => {
  act(() =>
    root.render(
      <>
        <Pressable accessibilityLabel="row" onLongPress={note('menu')} />
        <Pressable accessibilityLabel="sheet" onPress={note('sheet')} />
      </>,
    ),
  )
  fire('row', 'pointerdown')
  vi.advanceTimersByTime(900)
  // The finger lifts over another element than it went down on, and that click must be swallowed
  // too.
  fire('sheet', 'pointerup')
  fire('sheet', 'click')
  expect(pressed).toEqual(['menu'])
  click('sheet', 0)
  expect(pressed).toEqual(['menu', 'sheet'])
})

it('leaves the presses of a control inside it to that control', () => {
  act(() =>
    root.render(
      <Pressable
        accessibilityRole="none"
        accessibilityLabel="area"
        onPress={note('area')}
        onLongPress={note('area long')}
        onMenu={note('area menu')}
      >
        <Pressable accessibilityLabel="inner" onPress={note('inner')} />
        <Pressable accessibilityLabel="off" disabled onPress={note('off')} />
      </Pressable>,
    ),
  )
  // The inner control has no long press, and the area must not start its own for a pointer that
  // went down on a control inside it.
  click('inner', 900)
  click('off', 900)
  expect(pressed).toEqual(['inner'])
  // The menu, unlike a press, does pass outwards: the inner control has no `onMenu` and leaves the
  // event to the area.
  fire('inner', 'contextmenu')
  click('area', 0)
  expect(pressed).toEqual(['inner', 'area menu', 'area'])
})

it('ignores the repeats of a key held down', () => {
  act(() => root.render(<Pressable accessibilityLabel="key" onPress={note('press')} />))
  const enter = (repeat: boolean) => {
    const event = new KeyboardEvent('keydown', { key: 'Enter', repeat, bubbles: true, cancelable: true })
    act(() => find('key').dispatchEvent(event))
    return event.defaultPrevented
  }
  // A dispatched key makes no click in jsdom, so only `defaultPrevented` is compared: the first
  // Enter is left to the browser, the repeat is stopped.
  expect([enter(false), enter(true)]).toEqual([false, true])
})

it('can be a run of text, pressed by the same keys as a button', () => {
  act(() =>
    root.render(
      <Pressable accessibilityRole="none" onPress={note('area')}>
        <Pressable inline accessibilityLabel="run" onPress={note('press')} />
      </Pressable>,
    ),
  )
  for (const key of ['Enter', ' ']) {
    act(() =>
      find('run').dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })),
    )
  }
  click('run', 0)
  // One each for Enter, the space bar and the click, and none from the area around the run.
  expect(pressed).toEqual(['press', 'press', 'press'])
})
