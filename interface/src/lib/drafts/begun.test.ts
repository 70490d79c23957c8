// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, it } from 'vitest'
import { passArea } from '@/lib/messenger/account-scope'
import { begunEverywhere, keepBegun, takeBegun } from './begun'

it('goes on with an edit that an older version has left, and stores it no second time', async () => {
  passArea('ann')
  localStorage.setItem('velmo.unsent.ann.edit.c', JSON.stringify({ id: 'm', body: 'Hello' }))
  localStorage.setItem('velmo.unsent.bob.edit.c', JSON.stringify({ id: 'm', body: 'Of Bob' }))
  expect(await takeBegun('d', () => true)).toBeNull()
  expect(await takeBegun('c', () => true)).toEqual({ editing: { id: 'm', body: 'Hello' } })
  const newer = { editing: { id: 'm', body: 'Hello you' } }
  // takeBegun has put the old key into `kept`, so the newer edit is written over that same key and
  // no second entry appears. begunEverywhere commits first, so nothing here waits for the 600 ms.
  keepBegun('c', () => [newer])
  expect(begunEverywhere()).toEqual([{ place: 'c', begun: newer }])
  // An empty list ends what was begun: the key left over in `store` is removed.
  keepBegun('c', () => [])
  expect(begunEverywhere()).toEqual([])
})
