// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useScreenGuard } from './screen-guard'

const Chat = ({ guarded }: { guarded: boolean }) => (useScreenGuard(guarded).veiled ? 'veil' : 'chat')

let root: ReturnType<typeof createRoot>
/**
 * The index as key keeps a chat mounted while its position remains. `show(true, false)` therefore
 * updates the second chat, and a following `show(true)` unmounts it.
 */
const show = (...chats: boolean[]) =>
  act(() => root.render(chats.map((guarded, n) => <Chat key={n} guarded={guarded} />)))
const shown = () => document.querySelector('main')!.textContent

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  document.body.innerHTML = '<main></main><img><p></p>'
  root = createRoot(document.querySelector('main')!)
})
afterEach(() => {
  act(() => root.unmount())
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('keeps the desktop window protected until the last of several chats lets go, and never veils it', () => {
  const told: boolean[] = []
  // Records each call, so the test sees how often the window is told and not just its final state.
  window.velmoDesktop = { setContentProtection: on => void told.push(on) }
  vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  show(true, true)
  expect(shown()).toBe('chatchat')
  show(true, false)
  show(true)
  // Two guarded chats, one letting go and one unmounting, must add up to a single call.
  expect(told).toEqual([true])
  show(false)
  expect(told).toEqual([true, false])
  // Assigned directly and not stubbed, so `afterEach` would leave it for the later tests.
  delete window.velmoDesktop
})

it('veils a guarded chat within the event that tells of leaving a browser window', () => {
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  show(true, false)
  const seen: string[] = []
  // The events are sent outside `act`, which would flush waiting renders. The text read right
  // after each dispatch thus proves that the veil was drawn within the event.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
  for (const [event, here] of [['blur', false] as const, ['focus', true] as const]) {
    // The answer of `hasFocus` changes before the event, so that the two agree when a listener
    // asks.
    focus.mockReturnValue(here)
    window.dispatchEvent(new Event(event))
    seen.push(shown()!)
  }
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  expect(seen).toEqual(['veilchat', 'chatchat'])
})

it("refuses the browser's menu and drags on pictures alone, and only while it is on", () => {
  const heard = vi.fn()
  const refused = (selector: string, type: string) => {
    const target = document.querySelector(selector)!
    target.addEventListener(type, heard, { once: true })
    // `dispatchEvent` returns false once a listener has called `preventDefault` on a cancelable
    // event.
    return !target.dispatchEvent(new Event(type, { bubbles: true, cancelable: true }))
  }
  const all = () => [refused('img', 'contextmenu'), refused('img', 'dragstart'), refused('p', 'contextmenu')]
  show(true)
  expect(all()).toEqual([true, true, false])
  show(false)
  expect(all()).toEqual([false, false, false])
  // Two rounds of three events: even the refused ones must still reach listeners on the element
  // itself. `once` keeps the first round's listeners from counting again.
  expect(heard).toHaveBeenCalledTimes(6)
})
