/*
 * Runs the local messenger API through people, calls, folders, galleries and conversation
 * settings. The tests share one map behind a stubbed localStorage, which is cleared and given a
 * fresh API object before each of them. Calling createLocalApi(me) again inside a test therefore
 * acts as a page reload: the new object can know only what the first one wrote to the map.
 * Refusals are checked by the code in the error message.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLocalApi, type LocalApi } from './api'

const me = { id: 'u-1', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' }
const kept = new Map<string, string>()
let api: LocalApi

beforeEach(() => {
  kept.clear()
  // A missing key has to read as null, as in a browser, so the map's undefined is turned into
  // null.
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
  // getPerson asks for a conversation that both of us belong to. With the listed chats hidden,
  // nobody is shared any more and the same id that was found a moment ago gives null.
  for (const { id } of await api.listConversations()) await api.hideConversation(id)
  expect(await api.getPerson('p-aigerim')).toBeNull()
})

it.each([
  ['', 7],
  [' @DANIYAR ', 1],
  ['касен', 1],
  ['апа', 1],
  ['nobody', 0],
])('finds people by name and by id: "%s"', async (query, count) => {
  const found = await api.searchPeople(query)
  expect(found).toHaveLength(count)
  // For 'nobody' the list is empty and this check passes by itself, so the count above is what
  // matters there.
  expect(found.every(({ lastSeenAt }) => lastSeenAt)).toBe(true)
})

it('lists calls, the newest first, under their chats’ names', async () => {
  // The call stays listed after its chat is hidden, but under the general title 'Звонок' instead
  // of a chat's name.
  await api.hideConversation('c-product')
  expect((await api.listCalls()).map(({ title, missed }) => [title, missed])).toEqual([
    ['Айгерим Омарова', false],
    ['Данияр Касенов', true],
    ['Звонок', false],
  ])
})

it('keeps ten folders over a reload and refuses the eleventh', async () => {
  // The padded title and the repeated 'a' are there to be cleaned: the folder comes back as 'Work'
  // with ['a', 'b'].
  const folder = { title: ' Work ', kinds: [], conversationIds: ['a', 'b', 'a'] }
  for (let i = 0; i < 10; i++) await api.saveChatFolder(folder)
  await expect(api.saveChatFolder(folder)).rejects.toThrow('VE059')
  const reloaded = createLocalApi(me)
  const [first, second] = (await reloaded.listChatFolders())!
  expect([first, second]).toMatchObject([
    { title: 'Work', position: 0, conversationIds: ['a', 'b'] },
    { position: 1 },
  ])
  // Saving without a position keeps the old one, and deleting the first folder does not renumber
  // the rest. So nine folders are left, the first of them still at position 1, with its 40 letters
  // cut to 32.
  await reloaded.saveChatFolder({ ...second!, position: undefined, title: 'x'.repeat(40) })
  await reloaded.deleteChatFolder(first!.id)
  const left = await reloaded.listChatFolders()
  expect([left!.length, left![0]!.title.length, left![0]!.position]).toEqual([9, 32, 1])
  await expect(reloaded.saveChatFolder({ ...folder, title: ' ' })).rejects.toThrow('empty')
  // Broken JSON in storage must read as no folders rather than make the list fail.
  kept.set('velmo.demo.folders', '{half')
  expect(await reloaded.listChatFolders()).toEqual([])
})

it('hides and blocks a person’s direct chat alone', async () => {
  const ids = async () => (await api.listConversations()).map(({ id }) => id)
  const before = await ids()
  await api.hidePerson('p-aigerim')
  // Groups shared with her stay, and in the same order, since only the direct chat is filtered
  // out.
  expect(await ids()).toEqual(before.filter(id => id !== 'c-aigerim'))
  await api.blockPerson('p-daniyar')
  // Blocking twice leaves one entry, and a single unblock is enough to undo it.
  await api.blockPerson('p-daniyar')
  expect(await ids()).not.toContain('c-daniyar')
  expect(await api.listBlocked()).toMatchObject([{ id: 'p-daniyar' }])
  expect(await api.searchPeople('daniyar')).toEqual([])
  await api.unblockPerson('p-daniyar')
  expect(await api.searchPeople('daniyar')).toHaveLength(1)
  // Unblocking brings the person back to the search but does not restore the chat that the block
  // removed.
  expect(await ids()).not.toContain('c-daniyar')
})

it('shows the first picture of a gallery everywhere', async () => {
  const row = async () => (await api.listConversations()).find(({ id }) => id === 'c-product')!
  const gallery = () => api.listAvatars({ conversation: 'c-product' })
  const [desk, medeu] = await gallery()
  expect((await row()).avatarUrl).toBe(desk!.url)
  // The returned address is built from the base64 text and the mime type; the blob address is not
  // used when both are given.
  const url = await api.setAvatar('c-product', { uri: 'blob:new', base64: 'AAAA', mime: 'image/png' })
  expect(url).toBe('data:image/png;base64,AAAA')
  expect(await api.setMainAvatar('c-product', medeu!.id)).toBe(medeu!.url)
  // The new picture went to the front first, then medeu was moved before it, which leaves desk
  // last.
  expect((await gallery()).map(({ url, main }) => [url, main])).toEqual([
    [medeu!.url, true],
    [url, false],
    [desk!.url, false],
  ])
  expect((await row()).avatarUrl).toBe(medeu!.url)
  await expect(api.removeAvatar('c-product', 'a-none')).rejects.toThrow('avatar_not_allowed')
  for (const { id } of await gallery()) await api.removeAvatar('c-product', id)
  expect((await row()).avatarUrl).toBeUndefined()
  await expect(api.addAvatar('c-almaty', { uri: '', mime: '' })).rejects.toThrow('not_admin')
  // Thirty additions are accepted and the next one is refused.
  for (let i = 0; i < 30; i++) await api.addAvatar('me', { uri: `blob:${i}`, mime: '' })
  await expect(api.addAvatar('me', { uri: '', mime: '' })).rejects.toThrow('too_many_avatars')
})

it('opens and closes a channel, with an address that nobody else has', async () => {
  const view = async () => (await api.getConversation('c-velmo'))!
  // Opening needs an address: none at all is refused, and so is one in use elsewhere. An accepted
  // one is returned in its stored form, here without the space, the @ and the capitals.
  await expect(api.setConversationPrivacy('c-velmo', true)).rejects.toThrow('bad_handle')
  await expect(api.setConversationPrivacy('c-velmo', true, 'almaty_today')).rejects.toThrow('handle_taken')
  expect(await api.setConversationPrivacy('c-velmo', true, ' @Velmo_Notes')).toBe('velmo_notes')
  // The channel's own address does not count as taken when it is set again.
  expect(await api.setConversationHandle('c-velmo', 'velmo_notes')).toBe('velmo_notes')
  expect(await view()).toMatchObject({ isPublic: true, handle: 'velmo_notes' })
  // Closing drops the address and returns a token instead. Closing once more returns the same
  // token, not a new one.
  const token = await api.setConversationPrivacy('c-velmo', false)
  expect(token).toMatch(/^[\w-]{24}$/)
  expect(await api.setConversationPrivacy('c-velmo', false)).toBe(token)
  expect(await view()).toMatchObject({ isPublic: false, handle: undefined })
  await expect(api.setConversationHandle('c-velmo', 'velmo_notes')).rejects.toThrow('private_no_handle')
  await expect(api.setConversationPrivacy('c-almaty', false)).rejects.toThrow('not_admin')
  await expect(api.setConversationHandle('c-aigerim', 'tea_time')).rejects.toThrow('dm_handle')
})

it('keeps what a group is called and wears, also when that is nothing', async () => {
  await expect(api.updateConversation('c-family', { title: ' ' })).rejects.toThrow('bad_title')
  await api.updateConversation('c-family', {
    title: ' Home ',
    description: 'x'.repeat(400),
    decoration: null,
  })
  // Reading through a new API object proves that the changes reached storage. The description is
  // cut from 400 to 300 letters, and a null decoration is kept as a value rather than taken for
  // "unchanged".
  const view = await createLocalApi(me).getConversation('c-family')
  expect(view).toMatchObject({ title: 'Home', description: 'x'.repeat(300), decoration: null })
})
