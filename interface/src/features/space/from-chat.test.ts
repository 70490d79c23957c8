// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { stack } from '@/router/router'
import { readDoc } from './docs/bodies'
import { removeDoc, spaceSnapshot } from './docs/store'
import { openChatSheet } from './from-chat'
import { spaceOwner } from './owner'

const FILE = { message: 'm', chat: 'c', url: 'https://files.test/prices', name: 'prices.txt' }

it('a table that is pressed twice is read once, and again only when its sheet is gone', async () => {
  // A body can be read once, so each call answers with a Response of its own.
  const load = vi.fn(async () => new Response('a;1\n'))
  vi.stubGlobal('fetch', load)
  // Both calls run up to their first await before any file has come, so the second finds the
  // promise of the first and gets its id.
  await Promise.all([openChatSheet(FILE), openChatSheet(FILE)])
  const owner = spaceOwner()
  const [doc, ...others] = spaceSnapshot(owner).docs
  expect([load.mock.calls.length, others]).toEqual([1, []])
  expect(readDoc(owner, doc!.id)).toMatchObject({ pages: [{ cells: { A1: 'a', B1: '1' } }] })
  expect(stack.get().filter(({ route }) => route === 'sheet/[id]')).toHaveLength(1)
  removeDoc(owner, doc!.id)
  const opening = openChatSheet(FILE)
  // The same screens, as one's address has changed.
  stack.set([...stack.get()])
  await opening
  // With the document gone, its remembered id leads to nothing readable, so the file is fetched
  // and imported anew.
  expect(load).toHaveBeenCalledTimes(2)
  expect(stack.get().filter(({ route }) => route === 'sheet/[id]')).toHaveLength(2)
})
