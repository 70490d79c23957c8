/*
 * Drives scheduled messages with a fake clock: sending when due, refusing bad requests, and
 * keeping what could not be sent. Every test gets a fresh API from `beforeEach`, and `afterEach`
 * disposes of it before the real clock comes back. The last test only looks at the order of
 * members.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MessageToSchedule } from '@/lib/messenger/areas/scheduled'
import type { MessageView } from '@/lib/messenger/records/message'
import { createLocalApi, type LocalApi } from './api'

const me = { id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' }
const photo = { uri: 'blob:1', mime: 'image/jpeg' }
let api: LocalApi

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} })
  api = createLocalApi(me)
})
afterEach(() => {
  api.dispose()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Counts from the fake clock, so the same call gives the same instant until a test advances the
 * time. The summary check below relies on that.
 */
const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString()
const schedule = (chat: string, more: Partial<MessageToSchedule> = {}) =>
  api.scheduleMessage(chat, { body: 'Later', sendAt: inSeconds(45), ...more })

it('sends what is due by itself, once and in order, with the words that it answers', async () => {
  const came: MessageView[] = []
  api.watchMessages('c-aigerim', message => came.push(message))
  await schedule('c-aigerim', { body: 'Second', sendAt: inSeconds(50) })
  // Scheduled later but due five seconds earlier, so the order of arrival must follow `sendAt` and
  // not the order of the calls.
  await schedule('c-aigerim', { body: ' First ', replyToId: 'm3', quote: 'Чай мой' })
  expect(await api.scheduledSummary('c-aigerim')).toEqual({ count: 2, failed: 0, next: inSeconds(45) })
  // At 44 s the checks of 15 s and 30 s have run, but nothing is due before 45 s.
  vi.advanceTimersByTime(44_000)
  expect(came).toEqual([])
  // The clock reaches 104 s, several checks past both times, and each message has still come just
  // once.
  vi.advanceTimersByTime(60_000)
  expect(came).toMatchObject([
    { body: 'First', replyToId: 'm3', replyQuote: 'Чай мой', mine: true },
    { body: 'Second' },
  ])
  expect(await api.scheduledSummary('c-aigerim')).toEqual({ count: 0, failed: 0, next: null })
})

// Each row changes one thing in a valid request. 20 s is below the minimum of 30 s, and 367 days
// lie beyond the limit of 366. Ten photos are refused together with the text "Later".
it.each<[string, string, Partial<MessageToSchedule>]>([
  ['no_access', 'c-velmo', {}],
  ['topic_foreign', 'c-family', { topicId: 'none' }],
  ['VE044', 'c-family', { sendAt: inSeconds(20) }],
  ['VE044', 'c-family', { sendAt: inSeconds(367 * 86_400) }],
  ['VE044', 'c-family', { sendAt: 'tomorrow' }],
  ['empty_suggestion', 'c-family', { body: ' ' }],
  ['too_many_photos', 'c-family', { photos: Array(10).fill(photo) }],
])('refuses with %s in %s (%#)', async (word, chat, more) => {
  await expect(schedule(chat, more)).rejects.toThrow(word)
  expect(await api.listScheduledMessages(chat)).toEqual([])
})

it('keeps what could not be sent until it gets a new time', async () => {
  // Without text, ten photos are accepted.
  await schedule('c-family', { body: '', photos: Array(10).fill(photo) })
  // Leaving after scheduling means the missing right shows only when the message falls due.
  await api.leaveGroup('c-family')
  vi.advanceTimersByTime(60_000)
  const [failed] = (await api.listScheduledMessages('c-family'))!
  expect(failed).toMatchObject({ status: 'failed', error: 'no_right' })
  // The refused "now" must leave the message in place, since the next step moves it.
  await expect(api.manageScheduledMessage(failed!.id, 'now')).rejects.toThrow('no_access')
  await api.manageScheduledMessage(failed!.id, 'move', inSeconds(60))
  expect(await api.scheduledSummary('c-family')).toMatchObject({ count: 1, failed: 0 })
  await api.manageScheduledMessage(failed!.id, 'cancel')
  await expect(api.manageScheduledMessage(failed!.id, 'cancel')).rejects.toThrow('VE043')
})

it('lists members with the owner first, then in the order they joined', async () => {
  const roles = async (chat: string) => (await api.listMembers(chat)).map(({ id, role }) => `${id} ${role}`)
  expect(await roles('c-family')).toEqual(['p-apa owner', 'demo-user admin', 'p-madina member'])
  expect(await roles('none')).toEqual([])
})
