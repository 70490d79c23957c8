/*
 * Tests suggestions to a channel, its planned posts and its figures. The clock is faked, so
 * publishing times can be reached at once. The storage stub keeps nothing, so each test starts
 * from the demo data.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MessageView } from '@/lib/messenger/records/message'
import { createLocalApi, type LocalApi } from './api'

const me = { id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' }
const mine = 'c-velmo'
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
 * The fake clock stands still between advances, which is why exact times can be compared below.
 */
const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString()

it('brings one suggestion, which comes back when its planned post is cancelled', async () => {
  expect(await api.listSuggestions(mine)).toEqual([])
  await api.setChannelSuggestions(mine, true)
  // Asking for the numbers is enough to bring the sample suggestion; the list need not be opened
  // first.
  expect(await api.channelQueues(mine)).toEqual({ suggestions: 1, scheduled: 0 })
  const [sample] = await api.listSuggestions(mine)
  expect(sample).toMatchObject({ mine: false, createdAt: inSeconds(-2400) })

  // Thirty seconds ahead is too soon. The refusal must leave the suggestion in place, or the next
  // call could not find it.
  await expect(api.decideSuggestion(sample!.id, 'schedule', { publishAt: inSeconds(30) })).rejects.toThrow(
    'VE044',
  )
  await api.decideSuggestion(sample!.id, 'schedule', { publishAt: inSeconds(3600) })
  // Once planned, the suggestion has left the waiting list, so a second decision finds nothing.
  await expect(api.decideSuggestion(sample!.id, 'publish')).rejects.toThrow('VE043')
  const [post] = await api.listScheduled(mine)
  expect(post).toMatchObject({ creditHandle: sample!.authorHandle, fromSuggestion: true })
  await api.manageScheduled(post!.id, 'cancel')
  expect([await api.listSuggestions(mine), await api.listScheduled(mine)]).toEqual([[sample], []])

  const came: MessageView[] = []
  api.watchMessages(mine, message => came.push(message))
  // Without credit the post does not name who suggested it, and the edited text is trimmed.
  await api.decideSuggestion(sample!.id, 'publish', { credit: false, body: ' Shorter ' })
  expect(came).toMatchObject([{ body: 'Shorter' }])
  expect(came[0]!.suggestedName).toBeUndefined()
})

it('publishes a planned post once, at its time', async () => {
  const came: string[] = []
  api.watchMessages(mine, ({ body }) => came.push(body))
  // The queue is checked every 20 seconds. At 60 the post is not yet due, so it appears with the
  // check at 80. The last minute shows that later checks do not publish it again.
  await api.schedulePost(mine, 'Soon', [], inSeconds(61))
  vi.advanceTimersByTime(60_000)
  expect(came).toEqual([])
  vi.advanceTimersByTime(21_000)
  vi.advanceTimersByTime(60_000)
  expect([came, await api.channelQueues(mine)]).toEqual([['Soon'], { suggestions: 0, scheduled: 0 }])
})

it('takes five suggestions of a reader, where they are wanted', async () => {
  await expect(api.suggestPost('c-almaty', 'News', [])).rejects.toThrow('VE040')
  await api.setChannelSuggestions(mine, true)
  await expect(api.suggestPost(mine, ' ', [])).rejects.toThrow('empty_suggestion')
  // The sample is not mine and takes none of the five places.
  for (let n = 0; n < 5; n++) await api.suggestPost(mine, `${n}`, [])
  await expect(api.suggestPost(mine, 'Sixth', [])).rejects.toThrow('VE042')
  const first = (await api.listSuggestions(mine)).find(({ body }) => body === '0')!
  // Declining one of my suggestions frees its place for the sixth.
  await api.decideSuggestion(first.id, 'decline')
  await api.suggestPost(mine, 'Sixth', [])
  await expect(api.setChannelSuggestions('c-almaty', true)).rejects.toThrow('not_admin')
})

it('shows figures of a channel to those who run it', async () => {
  const found = await api.channelStats(mine, 3)
  // Exact numbers are expected, so the demo figures have to come out the same on each run.
  expect(found!.daily.map(({ views }) => views)).toEqual([4, 11, 7])
  expect(found!.top.map(({ views }) => views).slice(0, 2)).toEqual([30, 25])
  await expect(api.channelStats('c-almaty')).rejects.toThrow('not_admin')
})
