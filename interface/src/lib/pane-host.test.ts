/*
 * Checks the count of hosts that keeps the pane's file open, and the answer of `focusInPane` with
 * and without a handler.
 */
import { expect, it, vi } from 'vitest'
import {
  focusInPane,
  holdPaneHost,
  openPaneFile,
  paneFile,
  paneHostReady,
  setPaneFocusHandler,
} from './pane-host'

it('closes the file when the last host lets go', () => {
  const [first, second] = [holdPaneHost(), holdPaneHost()]
  openPaneFile('plan')
  first()
  // Letting go twice counts once; otherwise the count would reach 0 and close the file under the
  // second host.
  first()
  expect([paneHostReady(), paneFile.get()]).toEqual([true, 'plan'])
  second()
  expect([paneHostReady(), paneFile.get()]).toEqual([false, null])
})

it('says whether somebody shows the message', () => {
  expect(focusInPane('c', 'm')).toBe(false)
  const show = vi.fn()
  setPaneFocusHandler(show)
  expect([focusInPane('c', 'm'), show.mock.calls]).toEqual([true, [['c', 'm']]])
  setPaneFocusHandler(null)
})
