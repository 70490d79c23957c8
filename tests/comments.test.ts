/*
 * Lets several people read and write comments under a channel post and compares what their pages
 * show with what the database holds. One server and one channel of Ann's, with Bob and Eve as
 * members, serve all tests, and each test publishes a post of its own so that comments don't mix.
 * Bad lines are made at the server with `server.fail` and `server.cutSockets`, or in the browser
 * with `page.route`. People who have no page open write straight through their database client.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson } from './support/app'
import { countDraws, takeDraws } from './support/draws'
import { openOnline, sessionOf } from './support/online'

/** How many comments each of two people writes. */
const EACH = Number(process.env.COMMENTS ?? 20)

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
let channel: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, eve] = await Promise.all([
    server.join('annie', 'Ann Lee'),
    server.join('bobby', 'Bob Ray'),
    server.join('evelyn', 'Eve Fox'),
  ])
  channel = await server.makeChannel('News', ann, [bob, eve])
  // The tests write up to 150 comments under one post, which an ordinary limit might refuse.
  await server.own(query => query("update app.limits set amount = 100000 where name = 'comments'"))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

async function publish(body: string) {
  const row = { conversation_id: channel, sender_id: ann.id, body }
  const post = await good(ann.db.from('messages').insert(row).select('id').single())
  return { id: post.id as string, path: `/comments/${post.id}?conv=${channel}` }
}
const field = (page: Page) => page.getByPlaceholder('Your comment')
/**
 * Gives the texts in the order of the page. It matches a part of the class name, and fails if an
 * article has no such element.
 */
const shown = (page: Page) =>
  page
    .locator('article')
    .evaluateAll(rows => rows.map(row => row.querySelector('[class*=words]')!.textContent))

async function write(page: Page, words: string) {
  await field(page).fill(words)
  await field(page).press('Enter')
}

test('two people who write at once over a bad line see the same, each comment once', async () => {
  const { id, path } = await publish('How was it?')
  const pages = await Promise.all([ann, bob].map(person => openOnline(server, person, { path })))
  await Promise.all(pages.map(page => page.getByText('How was it?').waitFor()))
  // The page has to send again what may have been stored already. That every text still appears
  // once is checked by the count and by the comparison with both pages.
  const heal = server.fail({ on: 'POST /sb/rest/v1/post_comments', every: 3, loseAnswer: true })
  for (let n = 0; n < EACH; n++) {
    await Promise.all(pages.map((page, who) => write(page, `${'ab'[who]}${n}`)))
    // With 20 comments each, the step is 4 and the sockets are cut at n = 1, 5, 9, 13 and 17. With
    // five or fewer the step is 1, the remainder is always 0 and nothing is cut.
    if (n % Math.ceil(EACH / 5) === 1) server.cutSockets()
  }
  const stored = async () => {
    // The id settles the order of comments with the same time, so that the list can be compared
    // with the pages.
    const sql = 'select body from post_comments where message_id = $1 order by created_at, id'
    return (await server.own(query => query(sql, [id]))).map(({ body }) => body as string)
  }
  await expect.poll(async () => (await stored()).length, { timeout: 50_000 }).toBe(2 * EACH)
  heal()
  // Pages are held to the newest 300 comments at most. With the usual 40 that is all of them.
  const newest = (await stored()).slice(-300)
  for (const page of pages) {
    await expect.poll(() => shown(page)).toEqual(newest)
    // An empty field shows that no comment was given back as unsent.
    expect(await field(page).inputValue()).toBe('')
  }
})

test('a reader of a busy post isn’t disturbed', async () => {
  const { id, path } = await publish('And you?')
  const say = (body: string) =>
    good(bob.db.from('post_comments').insert({ message_id: id, body }).select('id'))
  for (const body of ['one', 'two', 'three']) await say(body)
  const context = await newPerson({ storage: sessionOf(eve) })
  // Has to be set up before the page is opened, so the context is made by hand here.
  await countDraws(context)
  const page = await openOnline(server, eve, { path, context })
  await expect.poll(() => shown(page)).toHaveLength(3)
  await page.waitForTimeout(1500)
  // The mark tells the three rows that were there from those still to come, which of course have
  // to be drawn.
  await page.locator('article').evaluateAll(rows => {
    for (const row of rows) row.setAttribute('data-old', '')
  })
  // The result is dropped: what was drawn while loading isn't to count below.
  await takeDraws(page, 'article')
  let reads = 0
  page.on('request', request => {
    if (/GET/.test(request.method()) && request.url().includes('/post_comments?')) reads += 1
  })
  const began = Date.now()
  for (let n = 0; n < 100; n++) {
    await say(String(n))
    // Keeps to a beat of one comment each 100 ms by waiting for the planned moment, not for a
    // fixed time. If the insert for n = 50 is done after 4.9 seconds, it waits 0.1; if it is late,
    // it doesn't wait.
    await page.waitForTimeout(Math.max(0, began + n * 100 - Date.now()))
  }
  await expect.poll(() => shown(page)).toHaveLength(103)
  // A hundred comments in at most 25 reads: the page has to gather several into one read.
  expect(reads).toBeLessThanOrEqual(25)
  expect((await takeDraws(page, '[data-old]')).inside).toEqual([])

  // The counter-check: a reaction to an old comment must be seen as a draw inside it, or the empty
  // list above would prove nothing.
  const [first] = await good(bob.db.from('post_comments').select('id').match({ message_id: id, body: 'one' }))
  await good(bob.db.from('comment_reactions').insert({ comment_id: first!.id, emoji: '🔥' }).select('emoji'))
  await expect.poll(async () => (await takeDraws(page, '[data-old]')).inside).not.toEqual([])
})

test('what one writes comes into view, however long the list', async () => {
  const { id, path } = await publish('Tell us all')
  // Each text has 600 characters, so the list is far longer than the window.
  const long = Array.from({ length: 150 }, () => ({ message_id: id, body: 'and so on '.repeat(60) }))
  await good(bob.db.from('post_comments').insert(long).select('id'))
  const page = await openOnline(server, eve, { path })
  await expect.poll(() => shown(page)).toHaveLength(150)
  await write(page, 'To the point')
  const own = page.getByText('To the point')
  // A comment that isn't drawn has no box and counts as infinitely far down, so the poll goes on.
  const isInView = async () => ((await own.boundingBox())?.y ?? Number.POSITIVE_INFINITY) < 820
  await expect.poll(isInView).toBe(true)
})

test('words that didn’t get through wait where they were written', async () => {
  const { id, path } = await publish('Anything else?')
  const page = await openOnline(server, bob, { path })
  await field(page).waitFor()
  // The delay leaves time to go back while the comment is still on its way, so the failure comes
  // when its page has already been left.
  server.fail({ on: 'POST /sb/rest/v1/post_comments', answer: { status: 500, text: 'Down' }, delayMs: 1500 })
  await write(page, 'Not lost')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('dialog').getByText('Could not send the comment').waitFor()
  server.heal()
  await page.goto(server.url + path)
  await expect.poll(() => field(page).inputValue()).toBe('Not lost')
  // Nothing is typed again: what is sent is what the page kept.
  await field(page).press('Enter')
  await expect.poll(() => shown(page)).toEqual(['Not lost'])
  expect(await good(bob.db.from('post_comments').select('id').eq('message_id', id))).toHaveLength(1)
})

test('an edited comment whose new words were on their way when the page was closed can be saved on', async () => {
  const { path } = await publish('Well?')
  const page = await openOnline(server, bob, { path })
  await write(page, 'Helo')
  await page.locator('article', { hasText: 'Helo' }).getByRole('button', { name: 'More' }).click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await expect.poll(() => field(page).inputValue()).toBe('Helo')
  // A request other than GET is neither answered nor refused and just hangs, so the edit is still
  // under way when the page is reloaded.
  await page.route('**/*comment*', route =>
    route.request().method() === 'GET' ? route.continue() : undefined,
  )
  await write(page, 'Hello')
  await page.reload()
  await expect.poll(() => field(page).inputValue()).toBe('Hello')
  await page.unroute('**/*comment*')
  await field(page).press('Enter')
  await page.locator('article', { hasText: 'Hello' }).waitFor()
  // 'Hel' fits both 'Helo' and 'Hello', so one match means that the comment was changed and no
  // second one added.
  expect(await page.locator('article', { hasText: 'Hel' }).count()).toBe(1)
  expect(await field(page).inputValue()).toBe('')
})

test('comments stand under the post as it reads now, and close with it', async () => {
  const { id, path } = await publish('Shall we?')
  const page = await openOnline(server, eve, { path })
  await page.getByText('Shall we?').waitFor()
  // Eve's page stays open, so both the edit and the deletion have to reach it without a reload.
  await good(ann.db.rpc('edit_message', { p_message: id, p_body: 'Shall we go?' }))
  await page.getByText('Shall we go?').waitFor()
  await good(ann.db.rpc('delete_message', { p_message: id }))
  await page.getByText('Conversation unavailable').waitFor()
  expect(await field(page).count()).toBe(0)
})

test('what is being answered reads as its author has edited it, and goes once it is deleted', async () => {
  const { id, path } = await publish('Who comes along?')
  const comments = () => ann.db.from('post_comments')
  const row = { message_id: id, body: 'Is there coffee?' }
  const { id: asked } = await good(comments().insert(row).select('id').single())
  const page = await openOnline(server, eve, { path })
  await page.locator('article').getByRole('button', { name: 'More' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Reply' }).click()
  await field(page).fill('There is')
  // Two, because the text stands once in the comment and once in the quote of the answer being
  // written.
  await expect.poll(() => page.getByText('Is there coffee?').count()).toBe(2)
  await good(comments().update({ body: 'Is there tea?' }).eq('id', asked).select('id'))
  await expect.poll(() => page.getByText('Is there tea?').count()).toBe(2)
  await good(comments().delete().eq('id', asked).select('id'))
  await page.getByText('Replying to').waitFor({ state: 'detached' })
  // Losing the comment it answers must not cost the reader the words already written.
  expect(await field(page).inputValue()).toBe('There is')
})
