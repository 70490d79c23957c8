/*
 * Runs the cache modules together over a fake localStorage and fake timers, and looks at what ends
 * up stored. Writes pass through a queue, so a test changes something, calls `settle` and only
 * then reads back. The modules keep their queue, waiting chats, sizes and translations in module
 * variables, so each test imports them anew after the storage is stubbed. Lowering `page.limit` in
 * the middle of a test makes the next write run out of room and shows what gives way first.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import { withoutExpired } from '@/lib/messenger/chat-merge'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'

/** A page's storage that can be full. */
function createStorage() {
  const kept = new Map<string, string>()
  const writes: string[] = []
  const page = { limit: Number.POSITIVE_INFINITY, kept, writes }
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem(key: string, text: string) {
      // The old value of the same key isn't counted, since the new one replaces it. Lengths are in
      // characters of the values alone; key names take no room here.
      const others = [...kept].reduce((sum, [name, value]) => (name === key ? sum : sum + value.length), 0)
      // Throws before anything is changed, so a refused write leaves the old value in place and
      // isn't listed in `writes`.
      if (others + text.length > page.limit) throw new DOMException('full', 'QuotaExceededError')
      kept.set(key, text)
      writes.push(key)
    },
    removeItem: (key: string) => kept.delete(key),
    key: (at: number) => [...kept.keys()][at],
    get length() {
      return kept.size
    },
  })
  return page
}

let page: ReturnType<typeof createStorage>
let chats: typeof import('./chats')
let lists: typeof import('./lists')
let translations: typeof import('./translations')
let accounts: typeof import('@/lib/messenger/account-scope')

beforeEach(async () => {
  vi.useFakeTimers()
  // Without this the imports below would return the modules of the test before, with its waiting
  // jobs and its remembered sizes.
  vi.resetModules()
  page = createStorage()
  chats = await import('./chats')
  lists = await import('./lists')
  translations = await import('./translations')
  accounts = await import('@/lib/messenger/account-scope')
  // Gives the storage a first account, so that passing to `b` later counts as leaving one.
  accounts.passArea('a')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const message = (id: string, more: Partial<MessageView> = {}): MessageView => ({
  id,
  body: id,
  senderId: 'p',
  createdAt: `time of ${id}`,
  mine: false,
  ...more,
})
const write = (chatId: string, ...messages: MessageView[]) =>
  chats.writeChat(chatId, { messages, conversation: null })
/**
 * Covers the 800 ms in which changes are collected and the slices of writing that follow.
 */
const settle = () => vi.advanceTimersByTime(2000)
const indexed = () => [...chats.cachedChatIds()].join(' ')

it('stores a burst of changes once, with the last value', () => {
  for (let i = 0; i < 10; i++) {
    write('x', message(`m${i}`))
    lists.writeConversations([{ id: `r${i}` } as ConversationRow])
  }
  // Nothing may be written in the same turn as the change.
  expect(page.writes).toEqual([])
  settle()
  expect(chats.readChat('x')?.messages.map(({ id }) => id)).toEqual(['m9'])
  expect(lists.readConversations()).toEqual([{ id: 'r9' }])
  // Equal lengths mean that no key was written twice.
  expect(page.writes).toHaveLength(new Set(page.writes).size)
})

it('keeps the last 40 sent messages of the 12 chats written last', () => {
  for (let i = 0; i < 12; i++) write(`c${i}`, message('m'))
  settle()
  const many = Array.from({ length: 60 }, (_, i) => message(`m${i}`))
  write('c0', ...many, message('draft-1', { mine: true, status: 'failed' }))
  write('new', message('draft-2', { mine: true, status: 'pending' }))
  settle()
  // Writing `c0` again moves it behind `c11`. With `new` that makes 13 chats for 12 places, so
  // `c1`, now the oldest, goes.
  expect(indexed()).toBe('c2 c3 c4 c5 c6 c7 c8 c9 c10 c11 c0 new')
  expect(chats.readChat('c1')).toBeNull()
  // The failed draft is taken out before the last 40 are counted, so m20 to m59 stay and not m21
  // to m59.
  expect(chats.readChat('c0')?.messages).toEqual(many.slice(20))
  expect(chats.readChat('new')?.messages).toEqual([])
  const newest = chats.savedNewest()
  // `c1` lost its time together with its entry. `new` has none because its only message is still
  // pending, though the chat itself is stored.
  expect([newest.c0, newest.c1, newest.new, newest.c2]).toEqual([
    'time of m59',
    undefined,
    undefined,
    'time of m',
  ])
})

it('stays under its size by giving up older chats, never the one being written', () => {
  const long = (length: number) => message('m', { body: 'x'.repeat(length) })
  write('a', long(600_000))
  write('b', long(600_000))
  write('c', long(600_000))
  settle()
  // Two chats of 600,000 fit under the limit of 1,500,000, a third makes 1,800,000, so `a` goes.
  expect(indexed()).toBe('b c')
  write('huge', long(1_600_000))
  settle()
  // This chat is over the limit by itself. All others go, and then it is stored all the same, as
  // the chat being written is never chosen.
  expect(indexed()).toBe('huge')
  expect(chats.readChat('huge')).not.toBeNull()
})

it('makes room in a full storage: first old chats, then the older half of the translations', () => {
  const used = () => [...page.kept.values()].reduce((sum, text) => sum + text.length, 0)
  const writeList = (length: number) => {
    lists.writeConversations([{ id: 'r', kind: 'dm', preview: 'x'.repeat(length) } as ConversationRow])
    settle()
  }
  translations.writeTranslations({ one: '1', two: '2', three: '3' })
  write('a', message('m', { body: 'x'.repeat(400) }))
  write('b', message('m', { body: 'x'.repeat(400) }))
  settle()
  // From here the storage is exactly full, so the list only fits once something goes. Chat `a`
  // alone frees more than the 200 and some characters needed.
  page.limit = used()
  writeList(200)
  expect([indexed(), lists.readConversations()?.length]).toEqual(['b', 1])

  const epoch = lists.listEpoch()
  // Giving up `b` only brings the storage down to about this limit, while the list grows by 30
  // characters. So the translations have to give way too.
  page.limit = used() - page.kept.get('velmo.cache.chat.b')!.length
  writeList(230)
  expect([indexed(), lists.listEpoch() - epoch]).toEqual(['', 0])
  // Half of three is rounded up: the two oldest go and the last one stays in memory.
  expect(translations.readTranslations(['one', 'two', 'three'])).toEqual({ three: '3' })

  // Now the list doesn't fit even alone. It is a copy itself, so no other copy is dropped for it;
  // the write fails and the epoch rises.
  page.limit = 100
  writeList(300)
  expect(lists.listEpoch()).toBeGreaterThan(epoch)
})

it('keeps no deleted post of the feed, though the feed on the screen still has it', async () => {
  const [{ readFeed, writeFeed }, { dropDeleted }] = [await import('./feed'), await import('./deleted')]
  const posts = [{ id: 'one' }, { id: 'two' }] as FeedPost[]
  const kept = () => readFeed('all en')?.map(({ id }) => id)
  writeFeed('all en', posts)
  settle()
  dropDeleted(['one'])
  settle()
  expect(kept()).toEqual(['two'])
  // The screen hands over its old posts again. The ids of deleted ones are remembered, so they are
  // filtered out of this write as well.
  writeFeed('all en', posts)
  settle()
  expect(kept()).toEqual(['two'])
})

it('gives way to what a person wrote: three short chats at once, then all other copies, the list of chats last', async () => {
  const { storage } = await import('@/lib/storage/storage')
  for (const id of ['a', 'b', 'c', 'd']) write(id, message('m'))
  settle()
  // Listed in the reverse of the order in which they go, which is why the loop below walks them
  // backwards.
  const copies = [
    'velmo.cache.list',
    'velmo.park.b:velmo.cache.list',
    'velmo.cache.feed',
    'velmo.signed-links',
  ]
  for (const key of copies) page.kept.set(key, 'x'.repeat(2000))
  page.kept.set('velmo.park.b:velmo.draft.x', 'words')
  page.limit = [...page.kept.values()].reduce((sum, text) => sum + text.length, 0)
  expect(storage.set('velmo.draft.a', 'x'.repeat(300))).toBe(true)
  // Each of these chats takes 108 characters. Two would free 216, too few for the 300 of the
  // draft; three free 324.
  expect(indexed()).toBe('d')
  for (const gone of copies.toReversed()) {
    const left = () => copies.filter(key => page.kept.has(key))
    const before = left()
    // Each note has its own key, so the storage keeps filling until one of the copies disappears.
    // Every note has to be accepted on the way.
    for (let at = 0; left().length === before.length; at++)
      expect(storage.set(`note ${gone} ${at}`, 'x'.repeat(100))).toBe(true)
    expect(left()).toEqual(before.filter(key => key !== gone))
  }
  // A parked draft exists nowhere else, so it doesn't count as a copy and outlasts them all.
  expect(page.kept.get('velmo.park.b:velmo.draft.x')).toBe('words')
})

it('gives the page a turn when writing takes long', () => {
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  const set = localStorage.setItem
  localStorage.setItem = (key: string, text: string) => {
    // The clock moves only here, so a slice lasts 5 ms for each write and nothing for the rest.
    now += 5
    set.call(localStorage, key, text)
  }
  for (let i = 0; i < 12; i++) write(`c${i}`, message('m'))
  // Just the collecting time passes; the loop then runs the slices round by round.
  vi.advanceTimersByTime(800)
  let longest = 0
  while (vi.getTimerCount()) {
    const [start, written] = [now, page.writes.length]
    vi.runOnlyPendingTimers()
    expect(page.writes.length).toBeGreaterThan(written)
    longest = Math.max(longest, now - start)
  }
  // No job starts once 8 ms have passed. With jobs of one write a slice ends at 10 ms, and the
  // bound leaves room for a job that writes twice.
  expect(longest).toBeLessThanOrEqual(15)
  expect(chats.cachedChatIds().size).toBe(12)
})

it('lets nothing of an account reach the storage of the next one', () => {
  write('x', message('m'))
  lists.writeConversations([{ id: 'r' } as ConversationRow])
  const epoch = lists.listEpoch()
  // The account leaves while both writes are still being collected, and they are thrown away with
  // it.
  accounts.passArea('b')
  settle()
  expect(page.kept.size).toBe(0)
  expect(lists.listEpoch()).toBeGreaterThan(epoch)
})

it('wipes everything when asked to', () => {
  write('x', message('m'))
  lists.writeConversations([{ id: 'r' } as ConversationRow])
  translations.writeTranslations({ one: '1' })
  settle()
  // This one is still waiting when everything is wiped, and must not be stored afterwards.
  write('y', message('m'))
  chats.forgetChats()
  settle()
  expect([...page.kept]).toEqual([])
  expect(translations.readTranslations(['one'])).toEqual({})
})

it('stores short previews of the first hundred chats of each kind', () => {
  const rows = (kind: string, count: number) =>
    Array.from({ length: count }, (_, i) => ({ id: `${kind}${i}`, kind, preview: '' }) as ConversationRow)
  const all = [...rows('group', 150), ...rows('dm', 90)]
  expect(lists.diskConversations(all)).toHaveLength(190)
  const few = rows('dm', 100)
  // With nothing to cut the very same array comes back, not a copy.
  expect(lists.diskConversations(few)).toBe(few)

  // The emoji takes two characters, at 299 and 300. A cut at 300 would split it, so the text ends
  // at 299. A sticker's preview isn't text and keeps its 400.
  const preview = `${'x'.repeat(299)}😀${'x'.repeat(99)}`
  const cut = (more: object) => lists.diskConversations([{ ...few[0]!, preview, ...more }])[0]!.preview.length
  expect([cut({}), cut({ preview: 'x'.repeat(400) }), cut({ previewType: 'sticker' })]).toEqual([
    299, 300, 400,
  ])
})

// Broken JSON and values of the wrong shape have to count as nothing stored, and the next write
// has to replace them.
it.each(['{}', '[]', 'null', '{half', '"text"', '[1]'])('starts with %s under every key', text => {
  for (const key of ['list', 'index', 'newest', 'chat.x', 'feed', 'translations'])
    page.kept.set(`velmo.cache.${key}`, text)
  expect(chats.readChat('x')).toBeNull()
  write('x', message('m'))
  settle()
  expect(chats.readChat('x')?.messages).toHaveLength(1)
  expect(chats.savedNewest()).toEqual({ x: 'time of m' })
})

it('keeps no word of what has deleted itself, though its chat stays closed', () => {
  const now = Date.now()
  const until = (ms: number) => ({ expiresAt: new Date(now + ms).toISOString() })
  write('x', message('stays'), message('soon gone', until(300_000)), message('later gone', until(3_600_000)))
  settle()
  // The time is handed in instead of moving the clock: one second before the first expiry nothing
  // goes, one second after it just that message does.
  chats.dropExpired(messages => withoutExpired(messages, now + 299_000))
  settle()
  expect(chats.readChat('x')!.messages.map(({ id }) => id)).toEqual(['stays', 'soon gone', 'later gone'])
  chats.dropExpired(messages => withoutExpired(messages, now + 301_000))
  settle()
  expect(page.kept.get('velmo.cache.chat.x')).not.toContain('soon gone')
  expect(chats.readChat('x')!.messages.map(({ id }) => id)).toEqual(['stays', 'later gone'])
})
