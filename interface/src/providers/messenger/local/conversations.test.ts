/*
 * Runs the conversation part of the local API through its public methods, on the seeded demo chats
 * and on chats made along the way. Each test gets a new API without localStorage, so it starts
 * from the seed and leaves nothing for the next. The expected values lean on that seed: ids such
 * as c-daniyar and m3, their unread counts and their order.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { isUntouchedDm } from '@/lib/messenger/chat-title'
import { createLocalApi, type LocalApi } from './api'

let api: LocalApi

beforeEach(() => {
  vi.stubGlobal('localStorage', undefined)
  api = createLocalApi({ id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' })
})
// One test replaces Date.now, and a clock left an hour ahead would reach the others.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const row = async (id: string) => (await api.listConversations()).find(each => each.id === id)!
const order = async () => (await api.listConversations()).map(({ id }) => id)

it('pins five chats, the last one pinned on top, and none that is archived', async () => {
  const five = ['c-daniyar', 'c-almaty', 'c-product', 'c-velmo', 'c-tech']
  for (const id of five) await api.pinConversation(id, true)
  await expect(api.pinConversation('c-family', true)).rejects.toThrow('too_many_pins')
  // Passes with five pinned, because the limit counts only the other four; its newer pin time then
  // moves it from the bottom of the five to the top.
  await api.pinConversation('c-daniyar', true)
  expect((await order()).slice(0, 6)).toEqual([
    'c-daniyar',
    'c-tech',
    'c-velmo',
    'c-product',
    'c-almaty',
    'c-demobot',
  ])
  // Archiving drops the pin, and coming back from the archive doesn't restore it.
  await api.archiveConversation('c-tech', true)
  await api.archiveConversation('c-tech', false)
  expect(await row('c-tech')).toMatchObject({ pinned: false, archived: false })
})

it('reads a chat, and says nothing when there was nothing to read', async () => {
  const heard = vi.fn()
  api.watchConversations(heard)
  await api.markRead('c-daniyar')
  expect(heard).not.toHaveBeenCalled()
  await api.markUnread('c-daniyar')
  expect((await row('c-daniyar')).unread).toBe(1)
  // Taken before reading, as c-family has unread messages that must move the position on.
  const before = await api.myReadAt('c-family')
  await api.markRead('c-daniyar')
  await api.markRead('c-family')
  expect([(await row('c-daniyar')).unread, (await row('c-family')).unread]).toEqual([0, 0])
  expect((await api.myReadAt('c-family'))! > before!).toBe(true)
})

it('shows the message before it when the last one is deleted', async () => {
  await api.deleteMessage('m3')
  expect(await row('c-aigerim')).toMatchObject({ previewMine: true, previewRead: true, unread: 1 })
})

it('shows nothing that has run out, and keeps the chat', async () => {
  const id = await api.openDm('p-timur')
  await api.setAutoDelete(id, 3600)
  expect(isUntouchedDm(await row(id))).toBe(true)
  await api.sendMessage(id, 'Goes')
  expect(await row(id)).toMatchObject({ preview: 'Goes' })
  // One second past the hour that the message was given.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_601_000)
  expect(await row(id)).toMatchObject({ preview: '' })
  // The chat once had a message, so it must not pass for an untouched one, which would be hidden.
  expect(isUntouchedDm(await row(id))).toBe(false)
})

it('has one direct chat with each person, a new one after the old was taken out', async () => {
  const first = await api.openDm('p-timur')
  expect(await api.openDm('p-timur')).toBe(first)
  await api.sendMessage(first, 'Hello')
  // Takes away the chat but not its messages, so the search below still finds them, under a
  // general title.
  await api.hideConversation(first)
  const second = await api.openDm('p-timur')
  expect(second).not.toBe(first)
  expect(await api.listMessages(second)).toEqual([])
  expect(await api.searchMessages('hello')).toMatchObject([{ conversationTitle: 'Диалог' }])
  // Works by the id alone, though the chat has left the list, and now the messages go too.
  await api.deleteConversation(first)
  expect(await api.searchMessages('hello')).toEqual([])
})

it('keeps my own chat apart from those with others', async () => {
  const own = await api.savedChat()
  expect([await api.savedChat(), await api.openDm('demo-user')]).toEqual([own, own])
  // No peer is what marks the chat as my own.
  expect((await row(own)).peerId).toBeUndefined()
})

it('tells what I may do in a group, a channel of mine and one of others', async () => {
  const { id } = await api.createGroup('Friends', ['p-timur'])
  expect(await api.getConversation(id)).toMatchObject({ myRole: 'owner', canPost: true, isPublic: false })
  expect(await api.getConversation('c-velmo')).toMatchObject({
    adminsCount: 2,
    canPost: true,
    canManage: true,
  })
  const foreign = await api.getConversation('c-kitchen')
  expect(foreign).toMatchObject({ canPost: false, canManage: false, isPublic: true, handle: 'vkusno_ryadom' })
  expect(foreign?.myRole).toBeUndefined()
  const [source] = await api.listMessages('c-velmo')
  await expect(api.forwardMessage(source!, 'c-kitchen')).rejects.toThrow('not_admin')
  // A direct chat is returned before the fields on rights are added.
  expect(Object.keys((await api.getConversation('c-aigerim'))!)).not.toContain('canPost')
})
