// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const KEY = 'velmo.feed-tabs'

// The module reads the storage once, when it loads. Only a fresh import after `setItem` sees what
// a test has stored.
beforeEach(() => vi.resetModules())
afterEach(() => localStorage.clear())

// What is no array counts as no choice and gives the defaults for "de"; an empty array is a choice
// and stays empty.
it.each([
  ['{"ru":1}', ['de', 'en', 'all']],
  ['7', ['de', 'en', 'all']],
  ['["ky","en"]', ['en']],
  ['[]', []],
])('starts with what is stored as %s', async (text, tabs) => {
  localStorage.setItem(KEY, text)
  const { getFeedTabs } = await import('./tabs')
  expect(getFeedTabs('de')).toEqual(tabs)
})

it('keeps the chosen tabs in their own order, until the language decides again', async () => {
  const { getFeedTabs, resetFeedTabs, setFeedTabs } = await import('./tabs')
  setFeedTabs(['all', 'ru', 'ru', 'xx'])
  expect([getFeedTabs('de'), localStorage.getItem(KEY)]).toEqual([['ru', 'all'], '["ru","all"]'])
  // A value that is no array is stored as no tabs.
  setFeedTabs('ru')
  expect([getFeedTabs('de'), localStorage.getItem(KEY)]).toEqual([[], '[]'])
  resetFeedTabs()
  expect([getFeedTabs('ky'), localStorage.getItem(KEY)]).toEqual([['ru', 'kk', 'en', 'all'], null])
})
