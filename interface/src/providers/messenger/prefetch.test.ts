/*
 * Runs the reading ahead of chats against a scripted server on a fake clock, and checks which
 * chats are asked for, when and how many at once, and what is kept after a deletion, an opened
 * chat or a change of account. Queue, times and caches live in module variables, so the modules
 * are loaded afresh for each test and used through `prefetch`, `memory` and `accounts`. `warm`
 * hands over the current list, `pass` moves the clock and `read` tells which chats were asked for.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MessengerApi } from '@/lib/messenger/api'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import type { MessageView } from '@/lib/messenger/records/message'
import { createScriptedServer, type ScriptedServer } from '@/lib/messenger/scripted/server'

let server: ScriptedServer
let api: MessengerApi
let prefetch: typeof import('./prefetch')
let memory: typeof import('@/lib/messenger/open-chats')
let accounts: typeof import('@/lib/messenger/account-scope')

beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  // Loaded after the reset, so that all three share one set of modules; a plain import at the top
  // would see another `CHAT_CACHE`.
  prefetch = await import('./prefetch')
  memory = await import('@/lib/messenger/open-chats')
  accounts = await import('@/lib/messenger/account-scope')
  server = createScriptedServer()
  // Twelve are more than the eight that one call takes and fewer than the 25 rows it looks at. The
  // last written, c11, is listed first.
  for (let i = 0; i < 12; i++) {
    server.addPerson(`p${i}`, `Person ${i}`)
    server.addChat({ id: `c${i}`, members: ['me', `p${i}`] })
    server.write(`c${i}`, `p${i}`, 'Hello')
  }
  api = server.connect('me')
  accounts.nameAccount(api, 'me')
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})
function stubStorage() {
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  })
  return kept
}
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const warm = async () => {
  const rows = api.listConversations()
  await pass(0)
  prefetch.warmChats(api, await rows, 'en')
}
const read = () =>
  server.link.requests.filter(({ operation }) => operation === 'listMessages').map(({ args }) => args[0])

it('reads the chats that changed five seconds later, eight a time and three at once', async () => {
  server.link.fateOf = () => ({ back: 100 })
  await pass(100)
  const rows = api.listConversations()
  await pass(100)
  prefetch.warmChats(api, await rows, 'en')
  await pass(4999)
  expect(read()).toEqual([])
  await pass(1)
  expect(read()).toEqual(['c11', 'c10', 'c9'])
  // At 100 ms each, eight chats take three rounds, 300 ms. The other four wait for the next call,
  // however long the clock runs.
  await pass(1000)
  expect(read()).toHaveLength(8)
  expect(memory.CHAT_CACHE.get('c11')?.messages).toMatchObject([{ body: 'Hello' }])
  expect(memory.CHAT_CACHE.get('c11')?.conversation).toMatchObject({ title: 'Person 11' })
})

it('reads a chat again only for news, and not within half a minute', async () => {
  await warm()
  await pass(6000)
  // The first eight are still in the state they were read for, so this call takes the other four:
  // 8 + 4 = 12.
  await warm()
  await pass(6000)
  const before = read().length
  expect(before).toBe(12)
  server.write('c3', 'p3', 'News')
  // c3 was queued at 6000 ms and this is 12,000, too early. The call after the half minute comes
  // at 48,000, and by then c3 alone has changed.
  await warm()
  await pass(6000)
  expect(read()).toHaveLength(before)
  await pass(30_000)
  await warm()
  await pass(6000)
  expect(read().slice(before)).toEqual(['c3'])
})

it('reads a chat again whose last messages were deleted, and keeps nothing of one that is no longer listed', async () => {
  const theirs = server.connect('p3')
  for (const text of ['Two', 'Three']) {
    await pass(100)
    server.write('c3', 'p3', text)
  }
  await warm()
  await pass(40_000)
  for (const { id } of server.messagesOf('c3', 'p3').slice(1)) void theirs.deleteMessage(id)
  // The list now gives c3 a time before that of the kept 'Three', which tells `isKept` that the
  // last messages went.
  await warm()
  await pass(6000)
  expect(memory.CHAT_CACHE.get('c3')?.messages).toMatchObject([{ body: 'Hello' }])

  const rows = api.listConversations()
  await pass(0)
  // Open, so it stays though unlisted; c5 is neither open nor listed.
  memory.OPEN.set('c4', 1)
  prefetch.warmChats(
    api,
    (await rows).filter(({ id }) => !['c4', 'c5'].includes(id)),
    'en',
  )
  expect(['c3', 'c4', 'c5'].map(id => memory.CHAT_CACHE.has(id))).toEqual([true, true, false])
})

it('leaves out what is deleted while it is read, and has it again once staff put it back', async () => {
  const { id } = server.messagesOf('c11', 'me')[0]!
  server.link.fateOf = ({ operation }) => (operation === 'listMessages' ? { back: 1000 } : {})
  await warm()
  await pass(5500)
  // Asked at 5000 ms, answered at 6000: the answer still has the message, as the server was told
  // of no deletion. `taken` keeps it out, and is emptied once no read is running, so the next
  // reading has it again.
  prefetch.takeFromKept('c11', id)
  await pass(10_000)
  expect(memory.CHAT_CACHE.get('c11')?.messages).toEqual([])
  server.link.fateOf = () => ({})
  server.write('c11', 'p11', 'News')
  await pass(30_000)
  await warm()
  await pass(6000)
  expect(memory.CHAT_CACHE.get('c11')?.messages).toMatchObject([{ id }, { body: 'News' }])
})

it('gives way to the person: to a chat they open, before and after its answer', async () => {
  await warm()
  await pass(4000)
  // The opened chat is noticed when the hold ends at 5000 ms, and four quiet seconds count from
  // there: nothing at 8500, the rest by 9500. c11 itself is skipped, which leaves 7 of 8.
  memory.OPEN.set('c11', 1)
  await pass(4500)
  expect(read()).toEqual([])
  await pass(1000)
  expect([read().length, read().includes('c11')]).toEqual([7, false])

  server.write('c1', 'p1', 'News')
  server.link.fateOf = ({ operation }) => (operation === 'listMessages' ? { back: 1000 } : {})
  await pass(30_000)
  await warm()
  await pass(500)
  expect(read()).toContain('c1')
  memory.OPEN.set('c1', 1)
  await pass(2000)
  expect(memory.CHAT_CACHE.has('c1')).toBe(false)
})

it('asks for the translations of a channel’s posts, once', async () => {
  server.addChat({ id: 'news', kind: 'channel', members: ['me', 'p1'] })
  server.write('news', 'p1', 'One')
  const { readTranslations } = await import('@/lib/messenger/cache/translations')
  api.messageTranslations = vi.fn(async (ids: string[]) =>
    Object.fromEntries(ids.map(id => [id, 'Translated'])),
  )
  await warm()
  await pass(6000)
  server.write('news', 'p1', 'Two')
  await pass(30_000)
  await warm()
  await pass(6000)
  const asked = vi.mocked(api.messageTranslations).mock.calls.map(([ids]) => ids)
  // The second asking has 'Two' alone; 'One' is already among the stored translations.
  expect(asked.map(ids => ids.length)).toEqual([1, 1])
  const keys = asked.flat().map(id => `en:${id}:`)
  expect(readTranslations(keys)).toEqual({ [keys[0]!]: 'Translated', [keys[1]!]: 'Translated' })
  prefetch.takeFromKept('news', asked[0]![0]!)
  expect(readTranslations(keys)).toEqual({ [keys[1]!]: 'Translated' })

  // Deleted while nobody listened.
  void server.connect('p1').deleteMessage(asked[1]![0]!)
  server.write('news', 'p1', 'Three')
  await pass(30_000)
  await warm()
  await pass(6000)
  expect(readTranslations([keys[1]!])).toEqual({})
})

it('takes out of the stored feed what was deleted, and not what is merely too old to be read ahead', async () => {
  stubStorage()
  const { readFeed, writeFeed } = await import('@/lib/messenger/cache/feed')
  const [{ createdAt } = { createdAt: '' }] = server.messagesOf('c11', 'me')
  // The answer starts at 'Hello'. 'old' lies before it and may merely be out of reach; 'gone' lies
  // 1 ms after it, so its absence means that it was deleted.
  const messages = [
    { id: 'old', createdAt: '2001-01-01T00:00:00Z' },
    { id: 'gone', createdAt: new Date(Date.parse(createdAt) + 1).toISOString() },
  ]
  memory.CHAT_CACHE.set('c11', { messages: messages as MessageView[], conversation: null })
  writeFeed('all en', messages as unknown as FeedPost[])
  await pass(1000)
  await warm()
  await pass(10_000)
  expect(readFeed('all en')?.map(({ id }) => id)).toEqual(['old'])
})

it('keeps nothing of an account that was left meanwhile', async () => {
  const kept = stubStorage()
  server.link.fateOf = ({ operation }) => (operation === 'listMessages' ? { back: 1000 } : {})
  await warm()
  await pass(5500)
  expect(read()).toHaveLength(3)
  // Three answers are due at 6000 ms and find their account gone; the five chats still queued are
  // cleared with it.
  accounts.passArea('other')
  await pass(10_000)
  expect([memory.CHAT_CACHE.size, kept.size, read().length]).toEqual([0, 0, 3])
})

it('lets lesser work start once the list is there, or after its longest wait', async () => {
  const [first, late, never] = [vi.fn(), vi.fn(), vi.fn()]
  prefetch.afterFirstList(late, 1000)
  prefetch.afterFirstList(never, 3000)()
  prefetch.afterFirstList(first, 3000)
  await pass(1500)
  expect([first, late].map(({ mock }) => mock.calls.length)).toEqual([0, 1])
  await warm()
  prefetch.afterFirstList(first, 3000)
  await pass(5000)
  // `first` ran with the list and again when handed over after it. Its timer was cancelled, so the
  // 3000 ms bring no third run.
  expect([first, late, never].map(({ mock }) => mock.calls.length)).toEqual([2, 1, 0])
})
