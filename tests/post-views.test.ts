import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson } from './support/app'
import { countDraws, drawsRest, takeDrawnRows } from './support/draws'
import { openOnline } from './support/online'

let server: TestServer
let bob: Somebody
let eve: Somebody
let channel: string
beforeAll(async () => {
  server = await startTestServer()
  await server.limit('messages', 1000)
  const ann = await server.join('annie')
  ;[bob, eve] = await Promise.all([server.join('bobby'), server.join('evelyn')])
  channel = await server.makeChannel('News', ann, [bob, eve])
  for (let n = 0; n < 40; n++) {
    const body = [`Post ${n}`, ...Array.from({ length: n % 9 }, () => 'One more line')].join('\n')
    await good(ann.db.from('messages').insert({ conversation_id: channel, body }).select('id'))
  }
  await bob.db.rpc('mark_conversation_read', { p_conversation_id: channel })
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

declare global {
  interface Window {
    readable(): string[]
    wasReadable: Set<string>
  }
}

/** Tells which posts are whole, or fill a fifth of what one sees of the list, and which ones have been in any frame. */
function watchReadable() {
  window.readable = () => {
    const posts = [...document.querySelectorAll('main article')]
    let list = posts[0]?.parentElement
    if (!list) return []
    while (getComputedStyle(list).overflowY !== 'auto') list = list.parentElement!
    const { scrollPaddingTop, scrollPaddingBottom } = getComputedStyle(list)
    const box = list.getBoundingClientRect()
    const [from, to] = [
      box.top + Number.parseFloat(scrollPaddingTop),
      box.bottom - Number.parseFloat(scrollPaddingBottom),
    ]
    // The rows that a scroll brings in are drawn a little later.
    if (posts[0]!.parentElement!.getBoundingClientRect().top > from) return []
    return posts.flatMap(post => {
      // The row, with the gap around the post.
      const { top, bottom } = post.parentElement!.getBoundingClientRect()
      const seen = Math.min(bottom, to) - Math.max(top, from)
      const isSeen = (top >= from && bottom <= to) || seen >= (to - from) / 5
      return isSeen ? /Post \d+/.exec(post.textContent!)![0] : []
    })
  }
  window.wasReadable = new Set()
  const note = () => {
    for (const post of window.readable()) window.wasReadable.add(post)
    requestAnimationFrame(note)
  }
  note()
}

const readable = (page: Page) => page.evaluate(() => window.readable())

const postOf = (page: Page, name: string) =>
  page.locator('main article', { hasText: new RegExp(`${name}(?!\\d)`) })

const views = async () =>
  (
    await server.own(query =>
      query(
        `select split_part(m.body, E'\\n', 1) as post, s.views from message_stats s join messages m on m.id = s.message_id`,
      ),
    )
  ).map(({ post, views }) => `${post}: ${views}`)

test('a post counts as seen once somebody could read it, and the count rises for the others', async () => {
  const context = await newPerson({ storage: { 'sb-localhost-auth-token': JSON.stringify(bob.session) } })
  await countDraws(context)
  const page = await openOnline(server, bob, { path: `/chat/${channel}`, context })
  await page.getByText('Post 39').waitFor()
  await page.evaluate(watchReadable)
  // Of an open channel the newest six count at once.
  const seen = new Set(Array.from({ length: 6 }, (_, n) => `Post ${39 - n}`))
  const list = page.locator('main [data-settled]')
  async function allCounted() {
    let posts: string[] = []
    await expect
      .poll(async () => {
        posts = await readable(page)
        const told = await views()
        return posts.length ? posts.filter(post => !told.includes(`${post}: 1`)) : 'none can be read'
      })
      .toEqual([])
    for (const post of posts) seen.add(post)
    return posts
  }
  for (const up of [0, 700, 900, 500, 1100]) {
    await list.evaluate((box, up) => box.scrollBy({ top: -up, behavior: 'instant' }), up)
    await allCounted()
  }
  // Posts that shrink make room for the next ones, without any scrolling.
  const before = await allCounted()
  for (const name of before)
    await postOf(page, name).evaluate(post => {
      post.style.cssText = 'height: 20px; overflow: hidden'
    })
  await expect.poll(async () => (await readable(page)).length).toBeGreaterThan(before.length)
  await allCounted()
  // On a busy machine the list rests where it is only on its way.
  const passed = await page.evaluate(() => [...window.wasReadable])
  expect(passed.length).toBeLessThan(40)
  const counted = await views()
  expect(counted).toEqual(expect.arrayContaining([...seen].map(post => `${post}: 1`)))
  expect([...seen, ...passed].map(post => `${post}: 1`)).toEqual(expect.arrayContaining(counted))

  const [first] = await readable(page)
  const [post] = await good(
    eve.db.from('messages').select('id').like('body', `${first}%`).order('created_at').limit(1),
  )
  // My own views, or they would be drawn with the other's.
  for (const own of await readable(page))
    await postOf(page, own).getByText('1', { exact: true }).waitFor({ timeout: 40_000 })
  // The next reading of the channel, up to 75 s later, brings these along for all posts.
  await page.waitForResponse(answer => answer.url().includes('message_stats'), { timeout: 120_000 })
  await drawsRest(page)
  await takeDrawnRows(page)
  await eve.db.rpc('see_posts', { p_messages: [post!.id] })
  await postOf(page, first!).getByText('2', { exact: true }).waitFor()
  expect(await takeDrawnRows(page)).toEqual([post!.id])
})
