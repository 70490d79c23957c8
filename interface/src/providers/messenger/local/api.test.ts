/*
 * Checks the demo messenger through its own operations, with a clock that stands still and a Map
 * in place of the page's storage. A second object from `createLocalApi` plays a new name or a
 * later look at the state. Where a reload or another tab is meant, the modules are reset and
 * imported again, so that the two sides share the Map but not their memory.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nameAccount, passArea } from '@/lib/messenger/account-scope'
import type { MessageView } from '@/lib/messenger/records/message'
import { createLocalApi, type LocalApi } from './api'
import { resetLocalState } from './core/saved-state'

/**
 * Must equal the key that the state is saved under. Otherwise the damaged texts would be read by
 * nobody, and the check after a reset would pass without proving anything.
 */
const KEY = 'kiv.demo.state.v2'
const me = { id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' }
const kept = new Map<string, string>()

beforeEach(() => {
  kept.clear()
  // This holds `Date.now` still as well, so times differ only where a test moves the clock or the
  // code itself sets them apart.
  vi.useFakeTimers()
  vi.stubGlobal('localStorage', {
    // Real storage answers null for a missing key, where a Map gives undefined.
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const bodies = async (api: LocalApi, chat: string) => (await api.listMessages(chat)).map(({ body }) => body)

it('begins with nine chats in their order', async () => {
  const rows = await createLocalApi(me).listConversations()
  expect(rows.map(({ id, unread }) => [id, unread])).toEqual([
    ['c-demobot', 0],
    ['c-aigerim', 1],
    ['c-kitchen', 5],
    ['c-family', 3],
    ['c-tech', 4],
    ['c-velmo', 0],
    ['c-product', 0],
    ['c-almaty', 3],
    ['c-daniyar', 0],
  ])
})

it('answers: typing after half a second, words after 2.2 s, and my message is read', async () => {
  // Fixes the choice of the answer, as the test expects one particular sentence.
  vi.spyOn(Math, 'random').mockReturnValue(0.99)
  const api = createLocalApi(me)
  const typing: string[][] = []
  const came: MessageView[] = []
  api.watchTyping('c-aigerim', typists => typing.push(typists.map(({ name }) => name)))
  const read = vi.fn()
  api.watchMessages('c-aigerim', message => came.push(message), undefined, undefined, read)
  const sent = await api.sendMessage('c-aigerim', 'Иду!')
  expect(sent.status).toBe('sent')

  // Each moment is checked from both sides: 499 + 1 = 500 ms for typing, and 1699 + 1 more make
  // 2200 ms for the words.
  vi.advanceTimersByTime(499)
  expect(typing).toEqual([])
  vi.advanceTimersByTime(1)
  expect(typing).toEqual([['Айгерим']])
  vi.advanceTimersByTime(1699)
  expect(came).toEqual([])
  vi.advanceTimersByTime(1)
  expect(typing).toEqual([['Айгерим'], []])
  expect(came).toMatchObject([{ body: 'Хорошая мысль, давай так и сделаем', mine: false }])
  // My message is read up to the moment of the answer, and that is told once.
  expect(read).toHaveBeenCalledExactlyOnceWith(came[0]!.createdAt)

  const again = await createLocalApi(me).listMessages('c-aigerim')
  expect(again.slice(-2)).toMatchObject([{ id: sent.id, status: 'read' }, { id: came[0]!.id }])
})

it('stays silent in channels and in my own chat', async () => {
  const api = createLocalApi(me)
  const own = await api.savedChat()
  await api.sendMessage(own, 'Note')
  await api.sendMessage('c-velmo', 'Post')
  // Well past the 2.2 s after which a person answers, so silence here isn't a mere delay.
  vi.advanceTimersByTime(5000)
  expect(await bodies(api, own)).toEqual(['Note'])
  // The channel has posts from the start, so only its last one is compared.
  expect((await bodies(api, 'c-velmo')).at(-1)).toBe('Post')
})

it('tells messages sent in one moment apart', async () => {
  const api = createLocalApi(me)
  const sources = (await api.listMessages('c-product')).slice(0, 3)
  // The clock doesn't move between the three copies, so the code itself must give them different
  // ids and times.
  const copies = await Promise.all(sources.map(source => api.forwardMessage(source, 'c-daniyar')))
  await api.deleteMessage(copies[1]!.id)
  // The first message is the one that this chat begins with.
  const left = (await createLocalApi(me).listMessages('c-daniyar')).slice(1)
  expect(left.map(({ id }) => id)).toEqual([copies[0]!.id, copies[2]!.id])
  expect(left.map(({ createdAt }) => createdAt)).toEqual([copies[0]!.createdAt, copies[2]!.createdAt])
  expect(new Set(copies.map(({ createdAt }) => createdAt)).size).toBe(3)
})

it('never repeats an id of the stored state when the clock was set back', async () => {
  const { id, createdAt } = await createLocalApi(me).sendMessage('c-daniyar', 'First')
  // Drops the module's memory as a reload would, while the Map keeps the saved state.
  vi.resetModules()
  // One hour back, so an id or time taken from the clock alone would come before the stored ones.
  vi.setSystemTime(Date.now() - 3_600_000)
  const fresh = await import('./api')
  const second = await fresh.createLocalApi(me).sendMessage('c-daniyar', 'Second')
  expect([second.id > id, second.createdAt > createdAt]).toEqual([true, true])
})

// Some of these are valid JSON of the wrong shape, one is cut off in the middle. Each must lead to
// the nine chats of a new state, not to an error.
it.each(['{}', '[]', 'null', '{"people":[{"id"', '{"people":[]}', '"text"'])(
  'starts afresh from a damaged state: %s',
  async text => {
    kept.set(KEY, text)
    expect(await createLocalApi(me).listConversations()).toHaveLength(9)
  },
)

it('loses nothing when a new name replaces the object while an answer is on its way', async () => {
  const before = createLocalApi(me)
  await before.sendMessage('c-aigerim', 'Before')
  const after = createLocalApi({ ...me, displayName: 'New' })
  await after.sendMessage('c-aigerim', 'After')
  vi.advanceTimersByTime(5000)
  // The older object writes last. If it held a copy of its own from before 'After', that message
  // would be lost here.
  await before.markUnread('c-family')
  const reloaded = await bodies(createLocalApi(me), 'c-aigerim')
  expect(reloaded.filter(body => ['Before', 'After'].includes(body))).toEqual(['Before', 'After'])
})

it('keeps what two tabs change in turn, and each hears of the other', async () => {
  const one = createLocalApi(me)
  vi.resetModules()
  // A second copy of the modules acts as the other tab: it shares nothing with the first but the
  // storage.
  const other = (await import('./api')).createLocalApi(me)
  const heard: string[] = []
  one.watchMessages('c-daniyar', ({ body }) => heard.push(body))
  const { id } = await one.sendMessage('c-daniyar', 'From one')
  await other.sendMessage('c-daniyar', 'From the other')
  // Makes the first tab write after the second one has, which would undo the second's message if
  // the first hadn't taken it over.
  await one.markUnread('c-family')
  await other.editMessage(id, 'Edited by the other')
  vi.advanceTimersByTime(5000)
  const reloaded = await bodies(createLocalApi(me), 'c-daniyar')
  // The texts of the answers are left open by comparing the tail with itself. The length below
  // counts them: one message from the start, two sent and two answers.
  expect(reloaded.slice(1)).toEqual(['Edited by the other', 'From the other', ...reloaded.slice(3)])
  expect(reloaded).toHaveLength(5)
  expect(heard).toContain('From the other')
})

it('sends and answers nothing more once it has ended', async () => {
  const api = createLocalApi(me)
  const heard = vi.fn()
  await api.sendMessage('c-aigerim', 'Hello')
  const file = { uri: 'blob:1', mime: 'text/plain', name: 'a.txt', size: 1 }
  // The expectation is attached before `dispose`, so the rejection has a handler by the time it
  // comes.
  const upload = expect(api.sendFile('c-aigerim', file)).rejects.toThrow('aborted')
  api.watchConversations(heard)
  api.dispose()
  await vi.advanceTimersByTimeAsync(5000)
  await upload
  expect(heard).not.toHaveBeenCalled()
  // Silence alone would also fit timers that fire without effect; none may be left at all.
  expect(vi.getTimerCount()).toBe(0)
})

it('stays reset, whatever the living object still does', async () => {
  const api = createLocalApi(me)
  await api.sendMessage('c-daniyar', 'Gone')
  resetLocalState()
  // The old object still accepts a message after the reset but mustn't write the state back.
  await api.sendMessage('c-daniyar', 'Gone too')
  expect(kept.has(KEY)).toBe(false)
  expect(await bodies(createLocalApi(me), 'c-daniyar')).toHaveLength(1)
})

it('keeps notes and names over a new name of mine, not over an account', async () => {
  const api = createLocalApi(me)
  nameAccount(api, 'a')
  await api.setContactName('p-timur', '  Тимур   с работы ')
  // A blank note removes the one that the demo starts with for this person.
  await api.setPersonNote('p-aigerim', ' ')
  const renamed = createLocalApi({ ...me, displayName: 'New' })
  expect([await renamed.contactNames(), await renamed.personNotes()]).toEqual([
    { 'p-timur': 'Тимур с работы' },
    {},
  ])
  // The state belonged to account 'a'. Passing to 'b' starts it anew: my name for the contact is
  // gone, and the note removed above is back.
  passArea('b')
  expect(await api.contactNames()).toEqual({})
  expect(Object.keys(await api.personNotes())).toEqual(['p-aigerim'])
})
