/*
 * Drives the channel feed in a real browser against a test server: which posts come and in what
 * order, likes, subscribing, late or failing answers, the kept scroll position and the counting of
 * reads. The setup fills a Russian and an English channel once, and the tests share them, so
 * posts, likes and subscriptions carry over and the order of the tests matters. Small locators
 * find posts by their text, while routes on the `browse_feed` and `feed_react` calls delay, drop
 * or alter the traffic. Results are read both from the page and from the server.
 */
import type { Page, Route } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawPicture } from '../server/picture'
import { good, type Somebody, startTestServer, type TestServer, until } from '../server/testing'
import { closeApp, newPerson } from './support/app'
import { countDraws, drawsRest } from './support/draws'
import { front } from './support/moves'
import { openOnline } from './support/online'

const WEEK = 7 * 24 * 60 * 60 * 1000
const picture = drawPicture(60, 45, 200)

let server: TestServer
let ann: Somebody
let bob: Somebody
let cid: Somebody
let numbers: { id: string; posts: string[] }

const post = async (conversation_id: string, body: string) =>
  (await good(ann.db.from('messages').insert({ conversation_id, body }).select('id').single())).id as string

/**
 * Both pictures must be uploaded before `send_album` names their paths. The body is part of the
 * path, as in 'Number 60-1.png', so a body can be used only once per channel: an upload refuses a
 * path that exists.
 */
async function postPhotos(channel: string, body: string) {
  const p_items = await Promise.all(
    [1, 2].map(async n => {
      const path = `${channel}/${body}-${n}.png`
      await good(ann.db.storage.from('attachments').upload(path, picture))
      return { path, width: 60, height: 45 }
    }),
  )
  return good(ann.db.rpc('send_album', { p_conversation: channel, p_body: body, p_items, p_reply_to: null }))
}

/**
 * Posts are made one after another, so `posts` runs from oldest to newest, and 'Number 30' has
 * index 29.
 */
async function makeChannel(p_title: string, p_handle: string, p_language: string, posts: number) {
  const given = { p_title, p_handle, p_description: 'All that happens', p_public: true, p_language }
  const channel: string = await good(ann.db.rpc('create_channel', given))
  const p_path = `c/${channel}/g/1.png`
  await good(ann.db.storage.from('velmo-avatars').upload(p_path, picture))
  await ann.db.rpc('avatar_add', { p_conversation: channel, p_path, p_video_path: null, p_duration_ms: null })
  const made = { id: channel, posts: [] as string[] }
  for (let n = 1; n <= posts; n++) {
    const body = `${p_title} ${n}`
    // Every third post is an album: 60 % 3 is 0, so 'Number 60' has two pictures, while 59 % 3 is
    // 2 and 'Number 59' is plain text.
    made.posts.push(await (n % 3 ? post(channel, body) : postPhotos(channel, body)))
  }
  return made
}

beforeAll(async () => {
  server = await startTestServer({ grants: true })
  ;[ann, bob, cid] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('cidney')])
  // The setup alone writes 70 posts as Ann, so the limit is raised before the channels are filled.
  await server.limit('messages', 1000)
  const words = await makeChannel('Слово', 'slova', 'ru', 10)
  numbers = await makeChannel('Number', 'numbers', 'en', 60)
  await server.advance(WEEK)
  for (const { id: p_conversation } of [words, numbers])
    await good(ann.db.rpc('request_channel_feed', { p_conversation }))
  await server.advance(0)
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const feedOf = (page: Page) => page.getByRole('region', { name: 'Feed' })
/**
 * The match is exact, as 'Number 6' would otherwise also find 'Number 60'.
 */
const postOf = (page: Page, body: string) =>
  feedOf(page).locator('article', { has: page.getByText(body, { exact: true }) })
const tab = (page: Page, name: string) => feedOf(page).getByRole('tab', { name, exact: true })
/**
 * Any section around an article matches, the outer ones too. In document order the innermost of
 * nested sections comes last.
 */
const scroller = (page: Page) =>
  feedOf(page)
    .locator('section', { has: page.locator('article') })
    .last()

const english = { 'velmo.language': 'en', 'velmo.language.chosen': '1' }
const look = { path: '/browse', storage: english }

/** The ids of the posts, from the top. */
const idsIn = (page: Page) =>
  feedOf(page)
    .locator('article')
    .evaluateAll(all => all.map(post => post.getAttribute('data-post')!))

test('who follows nothing yet reads the newest posts with their pictures, likes, subscribes and reads on', async () => {
  const page = await openOnline(server, cid, look)
  await postOf(page, 'Number 60').waitFor()
  // The first page holds 40 of the 60 posts, 'Number 60' down to 'Number 21'. `toReversed` makes a
  // copy, so the shared list keeps its order for later tests.
  expect(await idsIn(page)).toEqual(numbers.posts.toReversed().slice(0, 40))
  // An image has a natural width of 0 until it is loaded, hence the polling. The first image may
  // have any width; the two after it are the album's, drawn 60 wide.
  await expect
    .poll(() =>
      postOf(page, 'Number 60')
        .locator('img')
        .evaluateAll(all => all.map(each => (each as HTMLImageElement).naturalWidth)),
    )
    .toEqual([expect.any(Number), 60, 60])

  // The answers come the other way round than they were asked for, if the calls go out side by side.
  const calls: boolean[] = []
  await page.route('**/rpc/feed_react', async (route: Route) => {
    const { p_on } = route.request().postDataJSON()
    calls.push(p_on)
    // Only the first call is held for 600 ms; a second one sent beside it would overtake it.
    await new Promise(done => setTimeout(done, calls.length === 1 ? 600 : 0))
    await route.continue()
  })
  const heart = postOf(page, 'Number 59').getByRole('button', { name: /^Like/ })
  // All five presses happen in one go inside the page, with no time for an answer between them. An
  // odd number leaves the like switched on.
  await heart.evaluate((button: HTMLElement) => {
    for (let presses = 0; presses < 5; presses++) button.click()
  })
  // Bob asks the server for the count, so it doesn't depend on what Cid's page believes.
  const likes = async () => {
    const rows = await good(bob.db.rpc('browse_feed', { p_limit: 40, p_language: 'en', p_feed: 'en' }))
    return (rows as { body: string; likes: number }[]).find(({ body }) => body === 'Number 59')!.likes
  }
  await expect.poll(likes).toBe(1)
  // Five presses may cause just one call. The first already asked for `true`, which is also where
  // the fifth ends, so nothing is left to send.
  expect([calls, await heart.getAttribute('aria-label')]).toEqual([[true], 'Like, 1'])
  await heart.click()
  await expect.poll(likes).toBe(0)

  await postOf(page, 'Number 60').getByRole('button', { name: 'Subscribe' }).click()
  // One press has to clear the button from all the posts, since everything in the English feed is
  // from this one channel.
  await expect.poll(() => feedOf(page).getByRole('button', { name: 'Subscribe' }).count()).toBe(0)
  await postOf(page, 'Number 60').getByText('Number 60').click()
  await page.locator('[data-pane]').getByText('Number 60').waitFor()

  // The like is given in the feed and taken back in the pane. The feed's label must follow, from
  // one with a count back to plain 'Like'.
  const like = postOf(page, 'Number 60').getByRole('button', { name: /^Like/ })
  await like.click()
  await page.locator('[data-pane]').getByRole('button', { name: /❤/ }).click()
  await expect.poll(() => like.getAttribute('aria-label')).toBe('Like')
  expect(page.errors).toEqual([])
  await page.context().close()
})

test('an answer for a tab that was left is dropped, also after a reload', async () => {
  const page = await openOnline(server, bob, look)
  await postOf(page, 'Number 60').waitFor()
  // Requests for the 'all' feed are parked here as functions and go on only when called, so the
  // test decides when the late answer comes.
  const held: (() => Promise<void>)[] = []
  await page.route('**/rpc/browse_feed', async route => {
    if (route.request().postDataJSON().p_feed === 'all') held.push(() => route.continue())
    else await route.continue()
  })
  await tab(page, 'All').click()
  await until(() => held.length > 0)
  await tab(page, 'English').click()
  await postOf(page, 'Number 60').waitFor()
  // The wait is set up before the requests are let go, or the answer could slip past it.
  const answered = page.waitForResponse('**/rpc/browse_feed')
  for (const go of held) await go()
  await answered
  // That nothing happens can't be waited for, so a late answer gets a second to do its harm.
  await page.waitForTimeout(1000)
  const isEnglish = async () => (await idsIn(page)).every(id => numbers.posts.includes(id))
  expect(await isEnglish()).toBe(true)

  // What is there before the first answer is of that feed as well.
  await page.route('**/rpc/browse_feed', () => {})
  // The newest route is asked first, and its empty handler leaves each request hanging. Posts seen
  // after the reload can therefore only come from what the page had kept.
  await page.reload()
  await postOf(page, 'Number 60').waitFor()
  // `every` is true for an empty list as well, so the wait for 'Number 60' above has to come
  // first.
  expect(await isEnglish()).toBe(true)
  await page.context().close()
})

test('without a network the feed says so, and comes with the next try', async () => {
  const page = await openOnline(server, bob, { ...look, path: '/chats' })
  await page.getByRole('tab', { name: 'Feed' }).waitFor()
  // The feed is blocked while another tab is open, so its very first request already fails.
  await page.route('**/rpc/browse_feed', route => route.abort())
  await page.getByRole('tab', { name: 'Feed' }).click()
  const again = feedOf(page).getByRole('button', { name: 'Try again' })
  await again.waitFor({ timeout: 60_000 })
  // A failed request must not be passed off as an empty feed.
  expect(await feedOf(page).getByText('no open channels').count()).toBe(0)
  await page.unroute('**/rpc/browse_feed')
  // It may come by itself just before the press.
  await Promise.any([again.click(), postOf(page, 'Number 60').waitFor()])
  await postOf(page, 'Number 60').waitFor()
  await page.context().close()
})

/** The posts that fill a fifth of the list, or are wholly in it. */
const readable = (page: Page) =>
  scroller(page).evaluate(box => {
    const view = box.getBoundingClientRect()
    return [...box.querySelectorAll('article')].flatMap(post => {
      const { top, bottom, height } = post.getBoundingClientRect()
      const seen = Math.min(bottom, view.bottom) - Math.max(top, view.top)
      return seen >= height || seen >= 0.2 * view.height ? post.getAttribute('data-post')! : []
    })
  })

test('the place stays while posts come, only what changed is drawn, and what was read counts once', async () => {
  // The counter of draws has to be in the context before the page opens. The context is therefore
  // made here, with Bob's session put into its storage by hand.
  const context = await newPerson({
    storage: { ...english, 'sb-localhost-auth-token': JSON.stringify(bob.session) },
  })
  await countDraws(context)
  const page = await openOnline(server, bob, { ...look, context })
  await postOf(page, 'Number 60').waitFor()
  // Reads the table itself, past the app. One row per view comes back, so a post counted twice
  // would appear twice in the sorted list.
  const counted = () =>
    server.own(async query => {
      const rows = await query('select message_id from app.views where user_id = $1', [bob.id])
      return rows.map(({ message_id }) => message_id as string).sort()
    })
  const seen = new Set<string>()
  // Six stops, from 0 to 3885. Each waits until the server has counted what is in view, because
  // scrolling on too soon could leave a post uncounted.
  for (let stop = 0; stop <= 5; stop++) {
    await scroller(page).evaluate((box, stop) => box.scrollTo(0, stop * 777), stop)
    const inView = await readable(page)
    await expect.poll(counted).toEqual(expect.arrayContaining(inView))
    for (const id of inView) seen.add(id)
  }
  // The exact comparison also catches what the loop can't: posts counted though they were never
  // readable, and posts counted twice.
  expect(await counted()).toEqual([...seen].sort())

  /** The posts drawn since the last call. */
  const drawn = () =>
    page.evaluate(() => [
      ...new Set(
        window.drawn
          .splice(0)
          .flatMap(({ at }) => at.parentElement?.closest('[data-post]')?.getAttribute('data-post') ?? []),
      ),
    ])
  // The uppermost readable post serves as the mark; its distance from the top tells whether the
  // place was kept.
  const [id] = await readable(page)
  const reading = feedOf(page).locator(`[data-post="${id}"]`)
  const top = () => reading.evaluate(post => Math.round(post.getBoundingClientRect().top))
  const before = await top()

  const comeBack = async () => {
    await page.getByRole('tab', { name: 'Calls' }).click()
    // Listens before the tab is pressed, so that a quick answer isn't missed. The draws must then
    // come to rest before anyone counts them.
    const answer = page.waitForResponse('**/rpc/browse_feed')
    await page.getByRole('tab', { name: 'Feed' }).click()
    await answer
    await drawsRest(page)
  }
  // The first return may still draw something, and `drawn` throws that away. Only the second must
  // leave every post untouched.
  await comeBack()
  await drawn()
  await comeBack()
  expect([await drawn(), await top()]).toEqual([[], before])

  await reading.getByRole('button', { name: /^Like/ }).click()
  await drawsRest(page)
  expect(await drawn()).toEqual([id])
  // Somebody else reads it.
  await good(cid.db.rpc('see_posts', { p_messages: [id] }))
  // Bob's own view was counted while scrolling; with Cid's it makes 2. The number has to arrive
  // without Bob doing anything.
  await reading.getByText('2', { exact: true }).waitFor()
  expect(await drawn()).toEqual([id])

  const news = [await post(numbers.id, 'Number 61'), await postPhotos(numbers.id, 'Number 62')]
  await comeBack()
  // Two posts now lie above the one being read, newest first, yet it must not move on the screen.
  expect([(await idsIn(page)).slice(0, 2), await top()]).toEqual([news.reverse(), before])

  // After a long absence nothing of it may be left.
  await page.route('**/rpc/browse_feed', async route => {
    const response = await route.fetch()
    const posts: { message_id: string }[] = await response.json()
    // With changed ids no post in the answer is one the page knows, so there is nothing left to
    // hold the place by and the list starts from the top.
    const json = posts.map(each => ({ ...each, message_id: `${each.message_id.slice(0, -4)}0000` }))
    await route.fulfill({ response, json })
  })
  await comeBack()
  expect(await scroller(page).evaluate(box => box.scrollTop)).toBe(0)
  expect(page.errors).toEqual([])
  await context.close()
})

test('a chat beside the feed fills a window that gets narrow, and Back leads to the post one was at', async () => {
  await good(bob.db.rpc('subscribe_channel', { p_handle: 'numbers' }))
  const page = await openOnline(server, bob, look)
  const pane = page.locator('[data-pane]')
  await postOf(page, 'Number 60').getByText('Number 60').click()
  await pane
    .getByText(/Number/)
    .first()
    .waitFor()
  await page.goto(`${server.url}/browse?chat=${numbers.id}&focus=${numbers.posts[29]}`)
  await pane.getByText(/Number 30/).waitFor()
  await scroller(page).evaluate(box => box.scrollTo(0, 3000))
  // Lets the scrolling settle before the post to return to is noted.
  await page.waitForTimeout(400)
  const [reading] = await readable(page)

  // In the narrow window the chat becomes a screen of its own, and a wide one turns it back into
  // the pane. Going there and back checks that neither the chat nor the feed's place gets lost.
  await page.setViewportSize({ width: 420, height: 800 })
  await front(page, 'chat/[id]')
    .getByText(/Number 30/)
    .waitFor()
  await page.setViewportSize({ width: 1180, height: 820 })
  await front(page, '(tabs)/browse')
    .locator('[data-pane]')
    .getByText(/Number 30/)
    .waitFor()
  await page.setViewportSize({ width: 420, height: 800 })
  await front(page, 'chat/[id]').getByRole('button', { name: 'Back' }).click()
  await front(page, '(tabs)/browse').waitFor()
  // The post only has to be readable again, not at the same height, as the narrow layout breaks
  // its lines differently.
  expect(await readable(page)).toContain(reading)
  await page.context().close()
})

test('the feed follows when one is thrown out of a channel, and when a post is gone', async () => {
  await good(bob.db.rpc('subscribe_channel', { p_handle: 'numbers' }))
  const nextGone = await post(numbers.id, 'Next to go')
  const soonGone = await post(numbers.id, 'Soon gone')
  const page = await openOnline(server, bob, look)
  await postOf(page, 'Soon gone').getByText('Soon gone').click()
  await page.locator('[data-pane]').getByText('Soon gone').waitFor()
  await ann.db.rpc('remove_member', { p_conversation: numbers.id, p_user: bob.id })
  // Opening the post showed Bob as subscribed; the button's return is the sign that the feed has
  // heard of his removal.
  await postOf(page, 'Soon gone').getByRole('button', { name: 'Subscribe' }).waitFor()

  await ann.db.rpc('delete_message', { p_message: soonGone })
  // The feed still shows the deleted post, so the like runs into its absence. That must bring the
  // notice and take the post away.
  await postOf(page, 'Soon gone').getByRole('button', { name: /^Like/ }).click()
  await page.getByText('already gone').waitFor()
  await postOf(page, 'Soon gone').waitFor({ state: 'detached' })

  // Nobody touches this one.
  await ann.db.rpc('delete_message', { p_message: nextGone })
  // `first` finds another match as long as there is one, so this waits until the text is gone from
  // the whole page.
  await page.getByText('Next to go').first().waitFor({ state: 'detached' })
  await page.context().close()
})
