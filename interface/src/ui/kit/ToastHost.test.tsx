// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { passArea } from '@/lib/messenger/account-scope'
import { showToast } from '@/lib/toast'
import { ToastHost } from './ToastHost'

/**
 * One root and page for each test: `beforeEach` makes both anew, so no toast or queue carries
 * over.
 */
let root: Root
let page: HTMLElement
beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  page = document.body.appendChild(document.createElement('div'))
  root = createRoot(page)
  act(() => root.render(<ToastHost />))
})
afterEach(() => {
  act(() => root.unmount())
  vi.useRealTimers()
})

const show = (...request: Parameters<typeof showToast>) => act(() => showToast(...request))
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms))
const shown = () => page.textContent
/**
 * The toast's own element, which is keyed by `entrance`. Comparing it by identity tells a text
 * changed in place from a toast mounted anew.
 */
const box = () => page.querySelector('[role=status]')!.firstElementChild

it('shows the newest toast for its own five seconds', () => {
  show({ text: 'one' })
  pass(1000)
  show({ text: 'two' })
  pass(4999)
  expect(shown()).toBe('two')
  // One that comes while the last one leaves is not taken away with it.
  pass(100)
  // Leaving began 99 ms ago and would end at 200. Showing this one stops that timer, so the old
  // end can't clear it.
  show({ text: 'three' })
  pass(4900)
  expect(shown()).toBe('three')
  pass(400)
  expect(shown()).toBe('')
})

it('updates a toast in place, and keeps a sticky one until then', () => {
  show({ id: 'file', sticky: true, text: '10%' })
  // Kept to prove that the same id keeps the same element, even after a minute in which no timer
  // ran.
  const first = box()
  pass(60_000)
  show({ id: 'file', text: 'done' })
  expect([shown(), box() === first]).toEqual(['done', true])
  show({ id: 'other', text: 'next' })
  expect(box() === first).toBe(false)
  // Exactly 5000 ms shown and 200 ms leaving.
  pass(5200)
  expect(shown()).toBe('')
})

it('lets nobody lose an "Undo" to a download, whose newest word comes after it', () => {
  const progress = (text: string) => show({ id: 'file', patient: true, sticky: true, text })
  progress('10%')
  show({ text: 'archived', action: { label: 'Undo', onPress: () => {} } })
  progress('20%')
  // A waiting request with the same id is replaced, so 20% is never drawn.
  progress('30%')
  pass(4999)
  expect(shown()).toBe('archivedUndo')
  pass(300)
  expect(shown()).toBe('30%')
  // Now the download is the toast on show, so being patient no longer makes it wait.
  progress('40%')
  expect(shown()).toBe('40%')
})

it('runs its action once and leaves', () => {
  const onPress = vi.fn()
  show({ text: 'archived', sticky: true, action: { label: 'Undo', onPress } })
  act(() => page.querySelector('button')!.click())
  pass(200)
  expect([onPress.mock.calls.length, shown()]).toEqual([1, ''])
})

it('takes what it says of an account along when that is left', () => {
  passArea('ann')
  show({ text: 'Chat deleted', sticky: true })
  show({ text: 'Another one', id: 'later', patient: true })
  // The queue has to be emptied before the shown toast ends, or the waiting one would take its
  // place.
  act(() => passArea('bob'))
  expect(shown()).toBe('')
})
