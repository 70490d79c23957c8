/*
 * Tests history, search, quotes, reactions and media of the local messenger through its public
 * api. accountWith writes a whole saved account into a stubbed localStorage, and createLocalApi
 * then starts from it. Ids count up from m0 in the order of the given ages, so a test can name the
 * messages it expects. The clock is faked for each test, which makes times comparable and lets
 * uploads run without real waiting.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createLocalApi, type LocalApi } from './api'
import { minutesAgo } from './core/seed'

const me = { id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' }
const chat = 'c-daniyar'

/** An account whose only chat holds these messages, given by their age in minutes. */
function accountWith(ages: number[], fields: (i: number) => object = () => ({})): LocalApi {
  const messages = ages.map((age, i) => ({
    id: `m${i}`,
    conversationId: chat,
    senderId: 'p-daniyar',
    createdAt: minutesAgo(age),
    body: `Number ${i}`,
    read: true,
    ...fields(i),
  }))
  const conversation = { id: chat, kind: 'dm', title: null, memberIds: ['demo-user', 'p-daniyar'] }
  const times = { updatedAt: minutesAgo(0), readAt: minutesAgo(0) }
  const state = {
    people: [],
    blocked: [],
    conversations: [{ ...conversation, ...times }],
    messages,
    calls: [],
  }
  // Reading gives this state whatever the key, and writing does nothing, so no test leaves
  // anything behind.
  vi.stubGlobal('localStorage', { getItem: () => JSON.stringify(state), setItem() {}, removeItem() {} })
  return createLocalApi(me)
}

beforeEach(() => {
  // Must come before the account is made: with the clock standing still, equal ages give equal
  // times, on which the exact page borders below depend.
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const ids = (list: { id: string }[]) => list.map(({ id }) => id)
/**
 * The end is left out, as with slice: numbers(0, 3) gives m0, m1 and m2.
 */
const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => `m${from + i}`)

it('gives history in pages: the newest, older ones, newer ones, and those around a message', async () => {
  // The ages run from 400 down to 1, so m0 is the oldest and m399 the newest.
  const api = accountWith(Array.from({ length: 400 }, (_, i) => 400 - i))
  const newest = await api.listMessages(chat)
  expect(ids(newest)).toEqual(numbers(340, 400))
  expect(ids(await api.listMessages(chat, { before: newest[0]!.createdAt }))).toEqual(numbers(240, 340))
  // The message of age 300 is m100. It isn't newer than itself, so the page starts at m101, and it
  // runs to the end without a limit.
  expect(ids(await api.listMessages(chat, { after: minutesAgo(300) }))).toEqual(numbers(101, 400))
  // There are only nine messages before m9, so the page starts at m0. After it come 150 more, up
  // to m159.
  expect(ids(await api.listMessages(chat, { around: 'm9' }))).toEqual(numbers(0, 160))
  expect(ids(await api.listMessages(chat, { around: 'unknown' }))).toEqual(numbers(340, 400))
})

it('loses no message between pages, however many share a minute', async () => {
  // Steps of 1 to 130 messages a minute, so that some page would end inside each of them.
  const ages = Array.from({ length: 130 }, (_, i) => Array(i + 1).fill(130 - i)).flat()
  // One message at age 130 up to 130 messages at age 1 make 8515 in all.
  const api = accountWith(ages)
  const all = numbers(0, ages.length)

  const pages = [await api.listMessages(chat)]
  // Asking for what is before a time leaves out everything of that very time. Had a page ended
  // inside a minute, the rest of that minute would be missing from the joined pages.
  while (pages[0]!.length) pages.unshift(await api.listMessages(chat, { before: pages[0]![0]!.createdAt }))
  expect(ids(pages.flat())).toEqual(all)

  const middle = await api.listMessages(chat, { around: 'm4000' })
  const older = await api.listMessages(chat, { before: middle[0]!.createdAt })
  const newer = await api.listMessages(chat, { after: middle.at(-1)!.createdAt })
  // One older page doesn't reach back to m0, so the comparison starts where that page does.
  const from = all.indexOf(older[0]!.id)
  expect(ids([...older, ...middle, ...newer])).toEqual(all.slice(from))

  const found = [await api.searchInChat(chat, 'number')]
  while (found.at(-1)!.length)
    found.push(await api.searchInChat(chat, 'number', { before: found.at(-1)!.at(-1)!.createdAt }))
  // Search pages run from new to old, so the last hit of a page leads to the next. As many
  // different ids as messages means that none was skipped.
  expect(new Set(ids(found.flat())).size).toBe(all.length)
})

it('leaves out what has expired or gone, but the search still finds the expired', async () => {
  // In order: m0 expired a minute ago, m1 is deleted, and m2 will expire only in a minute, as a
  // negative age lies ahead.
  const fates = [{ expiresAt: minutesAgo(1) }, { deleted: true }, { expiresAt: minutesAgo(-1) }]
  const api = accountWith([4, 3, 2], i => fates[i]!)
  expect(ids(await api.listMessages(chat))).toEqual(['m2'])
  expect(ids(await api.messagesByIds(chat, ['m0', 'm1', 'm2']))).toEqual(['m2'])
  expect(await api.firstMessageFrom(chat, minutesAgo(9))).toMatchObject({ id: 'm2' })
  // The newest comes first here, unlike in the history.
  expect(ids(await api.searchInChat(chat, 'number'))).toEqual(['m2', 'm0'])
})

it('keeps a quote only while the answered message holds these words', async () => {
  const api = accountWith([1])
  const quoteOf = async (replyToId: string | null, quote: string) =>
    (await api.sendMessage(chat, 'Reply', replyToId, null, quote)).replyQuote
  // The first quote is found once its spaces are trimmed, the second isn't in "Number 0", and the
  // third has no answered message to be in.
  expect([
    await quoteOf('m0', ' Number '),
    await quoteOf('m0', 'Else'),
    await quoteOf(null, 'Number'),
  ]).toEqual(['Number', null, null])
})

it('holds one reaction of an emoji, with the sticker last chosen', async () => {
  const api = accountWith([1])
  const reactions = async () => (await api.listMessages(chat))[0]!.reactions
  await api.toggleReaction('m0', '👍', true)
  await api.toggleReaction('m0', '❤️', true)
  // Choosing 👍 again takes the old entry out and puts the new one at the end, which is why ❤️ now
  // stands first.
  await api.toggleReaction('m0', '👍', true, 'pack/cat')
  expect(await reactions()).toEqual([
    { emoji: '❤️', sticker: null, count: 1, mine: true },
    { emoji: '👍', sticker: 'pack/cat', count: 1, mine: true },
  ])
  // The sticker needn't be named to take the reaction back; the emoji is enough.
  await api.toggleReaction('m0', '👍', false)
  expect(await reactions()).toHaveLength(1)
})

describe('media', () => {
  const photo = (uri: string) => ({ uri, mime: 'image/jpeg', width: 4, height: 3 })
  const album = Array.from({ length: 12 }, (_, i) => photo(`p${i}`))

  it('has room for ten photos, or nine and a caption', async () => {
    const api = accountWith([])
    const heard = vi.fn()
    api.watchMessages(chat, heard)
    // A caption of spaces is trimmed to nothing and takes no photo's place.
    expect((await api.sendAlbum(chat, album, ' ')).attachments).toHaveLength(10)
    expect((await api.sendAlbum(chat, album, 'Summer')).attachments).toHaveLength(9)
    expect(heard).toHaveBeenCalledTimes(2)
  })

  it('lets photos of an album be changed and removed, but not the last', async () => {
    const api = accountWith([])
    const patches: unknown[] = []
    // Sent before the watcher is set, so that only the later changes are collected.
    const { id } = await api.sendAlbum(chat, album.slice(0, 2), '')
    api.watchMessages(
      chat,
      () => {},
      ({ attachments }) => patches.push(attachments?.map(({ url }) => url)),
    )
    await api.replaceMessagePhoto(id, 'p0', photo('new'))
    await api.removeMessagePhoto(id, 'p1')
    expect(patches).toEqual([['new', 'p1'], ['new']])
    await expect(api.removeMessagePhoto(id, 'p1')).rejects.toThrow('no_subject')
    await expect(api.removeMessagePhoto(id, 'new')).rejects.toThrow('last_photo')
    // The refused removal left the photo in place, and the single attachment follows the first of
    // the album.
    expect((await api.listMessages(chat))[0]!.attachment?.url).toBe('new')
  })

  it('shows a photo once in a direct chat alone', async () => {
    const api = accountWith([])
    const { id: group } = await api.createGroup('Friends', ['p-daniyar'])
    const once = { ...photo('p'), viewOnce: true, viewOnceSeconds: 5 }
    expect(await api.sendPhoto(chat, once)).toMatchObject({ viewOnce: true, viewOnceSeconds: 5 })
    const open = await api.sendPhoto(group, once)
    expect([open.viewOnce, open.viewOnceSeconds]).toEqual([undefined, undefined])
  })

  it('uploads a file in steps and leaves nothing behind when that is stopped', async () => {
    const api = accountWith([])
    const file = { uri: 'blob:1', mime: 'text/plain', name: 'a.txt', size: 1 }
    const steps: number[] = []
    const done = api.sendFile(chat, file, null, { onProgress: step => steps.push(step) })
    // Ten steps of 60 ms, just enough for the upload to end.
    await vi.advanceTimersByTimeAsync(600)
    expect((await done).attachment).toMatchObject({ kind: 'file', name: 'a.txt' })
    expect(steps).toEqual([0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 1])

    const stop = new AbortController()
    // The expectation is attached before the clock moves on, so that the rejection already has a
    // handler when it comes.
    const stopped = expect(api.sendFile(chat, file, null, { signal: stop.signal })).rejects.toThrow('aborted')
    // At 100 ms the second pause is still running. It ends at 120 ms, and the third step finds the
    // abort.
    await vi.advanceTimersByTimeAsync(100)
    stop.abort()
    await vi.advanceTimersByTimeAsync(600)
    await stopped
    // Only the file of the first upload is there.
    expect(await api.listMessages(chat)).toHaveLength(1)
  })
})
