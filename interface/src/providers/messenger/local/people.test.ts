import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLocalApi, type LocalApi } from './api'

const me = { id: 'u-1', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' }
const kept = new Map<string, string>()
let api: LocalApi

beforeEach(() => {
  kept.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  })
  api = createLocalApi(me)
})
afterEach(() => vi.unstubAllGlobals())

it('knows me and whoever shares a chat with me', async () => {
  expect(await api.getPerson('u-1')).toMatchObject({
    id: 'u-1',
    displayName: 'Me',
    links: [],
    decoration: null,
  })
  expect(await api.getPerson('p-aigerim')).toMatchObject({ velmoId: 'aigerim' })
  for (const { id } of await api.listConversations()) await api.hideConversation(id)
  expect(await api.getPerson('p-aigerim')).toBeNull()
})

it.each([
  ['', 6],
  [' @DANIYAR ', 1],
  ['касен', 1],
  ['апа', 1],
  ['nobody', 0],
])('finds people by name and by id: "%s"', async (query, count) => {
  const found = await api.searchPeople(query)
  expect(found).toHaveLength(count)
  expect(found.every(({ lastSeenAt }) => lastSeenAt)).toBe(true)
})

it('lists calls, the newest first, under their chats’ names', async () => {
  await api.hideConversation('c-product')
  expect((await api.listCalls()).map(({ title, missed }) => [title, missed])).toEqual([
    ['Айгерим Омарова', false],
    ['Данияр Касенов', true],
    ['Звонок', false],
  ])
})

it('keeps ten folders over a reload and refuses the eleventh', async () => {
  const folder = { title: ' Work ', kinds: [], conversationIds: ['a', 'b', 'a'] }
  for (let i = 0; i < 10; i++) await api.saveChatFolder(folder)
  await expect(api.saveChatFolder(folder)).rejects.toThrow('VE059')
  const reloaded = createLocalApi(me)
  const [first, second] = (await reloaded.listChatFolders())!
  expect([first, second]).toMatchObject([
    { title: 'Work', position: 0, conversationIds: ['a', 'b'] },
    { position: 1 },
  ])
  await reloaded.saveChatFolder({ ...second!, position: undefined, title: 'x'.repeat(40) })
  await reloaded.deleteChatFolder(first!.id)
  const left = await reloaded.listChatFolders()
  expect([left!.length, left![0]!.title.length, left![0]!.position]).toEqual([9, 32, 1])
  await expect(reloaded.saveChatFolder({ ...folder, title: ' ' })).rejects.toThrow('empty')
  kept.set('velmo.demo.folders', '{half')
  expect(await reloaded.listChatFolders()).toEqual([])
})
