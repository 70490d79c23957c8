/*
 * Runs the dialogs with no host set, where the browser's own `confirm` and `alert` ask instead and
 * the callbacks run before each call returns.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { askConfirm, choose, notice } from './dialogs'

afterEach(() => vi.unstubAllGlobals())

it("asks with the page's own boxes while no host is there", () => {
  const ran: string[] = []
  const choice = (label: string) => ({ label, onPress: () => void ran.push(label) })
  const confirm = vi.fn((question: string) => question.endsWith('Two?'))
  const alert = vi.fn()
  vi.stubGlobal('confirm', confirm)
  vi.stubGlobal('alert', alert)

  // The stub says yes to `Two?`, so the search stops there and `Three` is never asked.
  choose('Which?', 'Pick', [choice('One'), choice('Two'), choice('Three')])
  expect(confirm.mock.calls).toEqual([['Which?\n\nPick\n\nOne?'], ['Which?\n\nPick\n\nTwo?']])
  askConfirm('Delete?', '', choice('Delete'), 'Cancel', () => void ran.push('cancelled'))
  notice('Saved', '', () => void ran.push('read'))
  expect(alert).toHaveBeenCalledWith('Saved')
  expect(ran).toEqual(['Two', 'cancelled', 'read'])
})
