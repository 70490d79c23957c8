/*
 * Checks what waits for its time or for a decision: suggested posts, planned posts and scheduled
 * messages. The tests build on each other: the second decides the suggestions of the first, and
 * the last hides parts of the backend for good. Answers are lost on purpose again and again, to
 * show that a call whose work was done isn't done twice.
 */
import { beforeAll, expect, it } from 'vitest'
import { flags } from './core/flags'
import { twoPeople } from './core/testing'

const here = twoPeople()
/** Ann's; Bob reads it. */
let news: string
beforeAll(async () => {
  const { ann, bob, server } = here
  news = await ann.api.createChannel('News', 'news', '', true, 'en')
  await bob.api.subscribeChannel('news')
  await ann.api.setChannelSuggestions(news, true)
  // The tests store many files, more with each preview, so the limit is set high.
  await server.limit('uploads', 1000)
})

const jpeg = (letter: string) => btoa(`\xff\xd8\xff\xe0${letter.repeat(300)}`)
/**
 * Makes one photo for each character, so '0123456789' gives ten with different contents. Each has
 * a small preview, which is stored as a file too.
 */
const photosOf = (letters: string) =>
  [...letters].map(letter => ({
    uri: 'blob:gone',
    base64: jpeg(letter),
    mime: 'image/jpeg',
    width: 4,
    height: 3,
    preview: { base64: jpeg('small'), width: 2, height: 1 },
  }))
/**
 * Counts the files in the server's own table, so that leftovers show which no client would list.
 */
const stored = async () => {
  const [row] = await here.server.own(query => query('select count(*)::int as files from app.stored_files'))
  return row!.files as number
}
const day = 86_400_000
/**
 * Uses the test server's time, as the tests move it forward.
 */
const inTime = async (ms: number) => new Date(await here.server.inTime(ms)).toISOString()

it('stores a suggestion once though its answer was lost, and nothing when its seventh photo is refused', async () => {
  const { ann, bob, server } = here
  // The server does the work but its answer never arrives. Two suggestions in the queue
  // afterwards, not three or four, show that neither was stored again.
  server.fail({ on: 'rpc/suggest_post', times: 1, loseAnswer: true })
  await bob.api.suggestPost(news, '', photosOf('0123456789'))
  server.fail({ on: 'rpc/suggest_post', times: 1, loseAnswer: true })
  await bob.api.suggestPost(news, ' Words ', [])
  expect(await ann.api.channelQueues(news)).toEqual({ suggestions: 2, scheduled: 0 })
  const [photos, words] = await ann.api.listSuggestions(news)
  expect(photos).toMatchObject({ authorName: 'Bob Ray', authorHandle: 'bobby', mine: false })
  expect(photos!.photos.filter(({ url, previewUrl }) => url && previewUrl)).toHaveLength(10)
  expect(words).toMatchObject({ body: 'Words', photos: [] })

  const before = await stored()
  const answer = { status: 400, json: { message: 'refused' } }
  // The seventh upload that matches is refused, once. The files stored before it have to go again,
  // which the count at the end proves.
  server.fail({ on: 'POST /sb/storage/v1/object/attachments/.*jpg$', every: 7, times: 1, answer })
  await expect(bob.api.suggestPost(news, '', photosOf('0123456789'))).rejects.toBeTruthy()
  // Ten photos were accepted without text, but ten with words are too many. This leaves no files
  // behind either.
  await expect(bob.api.suggestPost(news, 'Words', photosOf('0123456789'))).rejects.toThrow('too_many_photos')
  expect(await stored()).toBe(before)
})

it('plans posts, and tells the second admin that one is handled', async () => {
  const { ann, server } = here
  const [photos, words] = await ann.api.listSuggestions(news)
  await ann.api.decideSuggestion(photos!.id, 'schedule', { publishAt: await inTime(day) })
  // The suggestion was handled a moment ago, so a second decision about it is refused with a code.
  await expect(ann.api.decideSuggestion(photos!.id, 'publish')).rejects.toMatchObject({ code: 'VE043' })
  await ann.api.decideSuggestion(words!.id, 'decline')
  // Half a day is earlier than the suggestion's full day, so this post stands first in the list,
  // though it was planned later.
  const at = await inTime(day / 2)
  server.fail({ on: 'rpc/schedule_post', times: 1, loseAnswer: true })
  await ann.api.schedulePost(news, 'Mine', photosOf('a'), at)
  const planned = await ann.api.listScheduled(news)
  expect(planned).toMatchObject([
    { body: 'Mine', fromSuggestion: false, photos: [{ kind: 'image' }] },
    { body: '', fromSuggestion: true, creditHandle: 'bobby' },
  ])
  // Compared as moments, since the same time can be written in more than one way.
  expect(Date.parse(planned[0]!.publishAt)).toBe(Date.parse(at))
  // Two days take the clock past both times, so both posts are out. The declined suggestion never
  // appears.
  await server.advance(2 * day)
  const posts = await here.bob.api.listMessages(news)
  expect(posts.map(({ body, suggestedName }) => [body, suggestedName])).toEqual([
    ['Mine', null],
    ['', 'bobby'],
  ])
  expect(posts[1]!.attachments).toHaveLength(10)
  const stats = await ann.api.channelStats(news)
  expect(stats).toMatchObject({ posts: 2, subscribers: 2 })
})

it('keeps a message for later, also when nobody answers', async () => {
  const { ann, chat, server } = here
  const [answered] = [await ann.api.sendMessage(chat, 'Tea at five?')]
  const sendAt = await inTime(day)
  server.fail({ on: 'rpc/schedule_message', times: 1, loseAnswer: true })
  // The quote loses its outer spaces and is kept because there is a message it answers. The next
  // one answers nothing, so its quote becomes null.
  await ann.api.scheduleMessage(chat, { body: 'Yes', sendAt, replyToId: answered.id, quote: ' Tea ' })
  await ann.api.scheduleMessage(chat, { body: 'Look', sendAt, photos: photosOf('a'), quote: 'Tea' })
  const list = (await ann.api.listScheduledMessages(chat))!
  expect(list.map(({ body, replyQuote, photos }) => [body, replyQuote, photos.length]).sort()).toEqual([
    ['Look', null, 1],
    ['Yes', 'Tea', 0],
  ])
  expect(await ann.api.scheduledSummary(chat)).toMatchObject({ count: 2, failed: 0, next: list[0]!.sendAt })

  server.fail({ on: 'rpc/schedule_message', times: 1, loseAnswer: true })
  // Here the look at what was stored fails as well, so the client can't know how it ended and has
  // to reject.
  server.fail({ on: 'GET /sb/rest/v1/scheduled_messages', times: 1, answer: { status: 500, text: '' } })
  const again = () => ann.api.scheduleMessage(chat, { body: 'Once', sendAt })
  await expect(again()).rejects.toBeTruthy()
  await again()
  // Two were there and 'Once' was sent twice, yet the count is three: trying again didn't keep a
  // second copy.
  expect(await ann.api.scheduledSummary(chat)).toMatchObject({ count: 3 })
  const files = await stored()
  for (const { id } of (await ann.api.listScheduledMessages(chat))!)
    await ann.api.manageScheduledMessage(id, 'cancel')
  // Cancelling all three frees two files: the one photo of 'Look' and its preview.
  expect(await stored()).toBe(files - 2)
})

it('does without what an older backend lacks', async () => {
  const { ann, chat, server } = here
  // Nothing brings these back, so no test that needs them may follow.
  server.hide('scheduled_messages', 'schedule_message()', 'channel_suggestions')
  expect(await ann.api.listSuggestions(news)).toEqual([])
  const plan = ann.api.scheduleMessage(chat, { body: 'Later', sendAt: await inTime(day) })
  await expect(plan).rejects.toThrow('not_ready')
  expect(flags.scheduledMessages).toBe(false)
  // Null says that there is no such thing here, unlike a count of 0.
  expect(await ann.api.scheduledSummary(chat)).toBeNull()
})
