/*
 * Checks against a test server what saving a folder trims, cuts, orders and refuses, and what
 * listing gives once the table is hidden.
 */
import { expect, it } from 'vitest'
import type { FolderToSave } from '@/lib/messenger/areas/folders'
import { twoPeople } from './core/testing'

const here = twoPeople()

const folder = (title: string, more: Partial<FolderToSave> = {}): FolderToSave => ({
  title,
  kinds: [],
  conversationIds: [],
  ...more,
})

it('keeps each person’s folders in their order, ten at most', async () => {
  const { ann, bob } = here
  const { api } = ann
  const titles = async () => (await api.listChatFolders())!.map(({ title }) => title)
  // With the first one repeated below, 303 ids are sent: the repeat goes first, then the list is
  // cut to 300.
  const chats = Array.from({ length: 302 }, () => crypto.randomUUID())
  const work = await api.saveChatFolder(folder(` ${'Work'.repeat(10)}`, { kinds: ['group'] }))
  const close = await api.saveChatFolder(folder('Close', { conversationIds: [chats[0]!, ...chats] }))
  // Forty letters remain after trimming and 32 are kept, hence eight times "Work".
  expect([work.title, work.position, close.position]).toEqual(['Work'.repeat(8), 0, 1])
  expect(close.conversationIds).toEqual(chats.slice(0, 300))

  await api.saveChatFolder({ ...folder('Work'), id: work.id, kinds: ['dm', 'channel'] })
  await api.saveChatFolder({ ...folder('First'), position: -1 })
  expect(await titles()).toEqual(['First', 'Work', 'Close'])
  // Saved again without a position, the folder has kept its 0, and the one at -1 now stands before
  // it.
  expect((await api.listChatFolders())![1]).toMatchObject({ kinds: ['dm', 'channel'], position: 0 })
  expect(await bob.api.listChatFolders()).toEqual([])
  await expect(bob.api.saveChatFolder(folder('Mine', { id: work.id }))).rejects.toThrow('no_subject')

  await expect(api.saveChatFolder(folder(' '))).rejects.toThrow('empty')
  // Three folders exist, so seven of these nine fit and two are refused, even though all are sent
  // at once.
  const more = await Promise.allSettled(
    Array.from({ length: 9 }, (_, n) => api.saveChatFolder(folder(`${n}`))),
  )
  expect(more.filter(({ status }) => status === 'rejected')).toMatchObject([
    { reason: { code: 'VE059' } },
    { reason: { code: 'VE059' } },
  ])
  await api.deleteChatFolder(work.id)
  expect(await titles()).toHaveLength(9)
})

it('says that the backend has no folders', async () => {
  const { server, ann } = here
  server.hide('chat_folders')
  expect(await ann.api.listChatFolders()).toBeNull()
})
