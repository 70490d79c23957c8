// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { listEpoch } from '@/lib/messenger/cache/lists'
import { cachePolicy, cacheSize, clearCache, forgetRecords, setCachePolicy } from './cache'

// The tests share one storage and some expect exact sizes, so a leftover key would count in the
// next one.
beforeEach(() => localStorage.clear())

it('measures what the app has stored, two bytes a character', async () => {
  localStorage.setItem('kiv.more', 'x'.repeat(99))
  // The key does not start with `velmo.`, so its 99 characters add nothing.
  expect(await cacheSize()).toMatchObject({ records: 0, files: 0, nearLimit: false })
  localStorage.setItem('velmo.a', 'abc')
  // Seven characters of key and three of value make 10, at two bytes each 20.
  expect(await cacheSize()).toMatchObject({ records: 20, kinds: { photo: 0, other: 20 } })
})

it('warns when more than four fifths of the storage are full', async () => {
  // Four fifths of 5 MiB are 4,194,304 bytes, or 2,097,152 characters, and the key takes 7 of
  // them. This fills the storage exactly to the limit, which does not warn yet; one more character
  // does.
  const chars = 4_194_304 / 2 - 'velmo.a'.length
  localStorage.setItem('velmo.a', 'x'.repeat(chars))
  expect((await cacheSize()).nearLimit).toBe(false)
  localStorage.setItem('velmo.a', 'x'.repeat(chars + 1))
  expect((await cacheSize()).nearLimit).toBe(true)
})

it('removes only what the server has as well, also of the accounts that rest', () => {
  // The owner key stays although it has the cache prefix, and `velmo.park.7` has no colon, so it
  // is not read as a parked key.
  const stays = [
    'velmo.cache.owner',
    'velmo.draft.index',
    'velmo.unsent.1',
    'velmo.park.7',
    'velmo.park.7:velmo.draft.3',
    'velmo.settings.keepMedia',
    'kiv.theme.mode',
  ]
  // The last one goes because its part after the colon is a cache key.
  const goes = ['velmo.cache.list', 'velmo.cache.chat.3', 'velmo.park.7:velmo.cache.list']
  for (const key of [...stays, ...goes]) localStorage.setItem(key, '1')
  forgetRecords()
  expect(Object.keys(localStorage).sort()).toEqual(stays.sort())
})

it('lets the account go on with what it has open and has still to send', () => {
  localStorage.setItem('velmo.cache.list', '[]')
  const stillMine = accountScope({} as MessengerApi)
  const list = listEpoch()
  clearCache()
  expect(localStorage.getItem('velmo.cache.list')).toBe(null)
  expect(stillMine()).toBe(true)
  expect(listEpoch()).toBeGreaterThan(list)
})

it('keeps how long media stay, and reads what it does not know as no limit', async () => {
  setCachePolicy({ keep: '1w', limit: 5_368_709_120 })
  setCachePolicy({ limit: 0 })
  expect(cachePolicy()).toEqual({ keep: '1w', limit: 0 })
  expect(localStorage.getItem('velmo.settings.cacheLimit')).toBe('0')
  localStorage.setItem('velmo.settings.keepMedia', '2y')
  localStorage.setItem('velmo.settings.cacheLimit', 'all')
  // Has the import below evaluate the module anew, so its settings start from the stored text and
  // not from the values set above.
  vi.resetModules()
  expect((await import('./cache')).cachePolicy()).toEqual({ keep: 'forever', limit: 0 })
})
