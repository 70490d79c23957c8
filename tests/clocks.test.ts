/*
 * Opens pages whose clocks are wrong against one test server and checks that expiry, view-once
 * pictures, calls, presence and missed edits still go by the server's time. `people` holds one
 * person for each clock offset with a chat with Ann, made once before the tests, which then loop
 * over it or pick from it by index. The page's clock is set through Playwright before the first
 * load, while times in the database are moved by SQL through `server.own`. Durations are measured
 * with the test's own `Date.now()`, which the page's clock doesn't touch.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { drawPicture } from '../server/picture'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, closePages, newPerson } from './support/app'
import { openOnline, sessionOf } from './support/online'
import { writingIn } from './support/open-chat'

const MINUTE = 60_000
/** How far devices' clocks are ahead. */
const CLOCKS = [-60, -1, 0, 6, 120].map(minutes => minutes * MINUTE)

let server: TestServer
let ann: Somebody
let eve: Somebody
/** One for each clock, with a chat with Ann. */
let people: (Somebody & { ahead: number; chat: string })[]
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, eve] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('evelyn', 'Eve Low')])
  // Ann must have joined before this, as she opens the chats.
  people = await Promise.all(
    CLOCKS.map(async (ahead, n) => {
      const person = await server.join(`clock_${n}`)
      const chat: string = await good(ann.db.rpc('open_dm', { p_other: person.id }))
      // Five minutes lie between the offsets on purpose: for a page six minutes ahead that went by
      // its own clock, a message sent now would already have run out.
      await good(ann.db.rpc('set_auto_delete', { p_conversation: chat, p_seconds: 300 }))
      return { ...person, ahead, chat }
    }),
  )
})
afterEach(closePages)
afterAll(async () => {
  await closeApp()
  await server.close()
})

/**
 * `ago` is a Postgres interval such as '10 min', taken off the database's own `app.now()`, so the
 * result doesn't depend on a device's clock.
 */
const seenAgo = (person: Somebody, ago: string) =>
  server.own(query =>
    query('update app.people set last_seen_at = app.now() - $2::interval where id = $1', [person.id, ago]),
  )

async function open(person: Somebody, ahead: number, chat: string) {
  const context = await newPerson({ storage: sessionOf(person) })
  // Has to come before the page is loaded, or its first scripts would still read the right time.
  await context.clock.install({ time: Date.now() + ahead })
  return openOnline(server, person, { context, path: `/chat/${chat}` })
}

const say = (chat: string, body: string) =>
  good(ann.db.from('messages').insert({ conversation_id: chat, body }).select('id').single())

/** A picture for ten seconds. */
async function showOnce(chat: string) {
  // A new name each time lets one chat get several pictures, as the test with the turned clock
  // needs.
  const p_path = `${chat}/${crypto.randomUUID()}.png`
  await good(ann.db.storage.from('attachments').upload(p_path, drawPicture(60, 45, 99)))
  const about = { p_mime: 'image/png', p_size: 1, p_width: 60, p_height: 45, p_reply_to: null }
  await good(
    ann.db.rpc('send_attachment_once', { p_conversation: chat, p_path, ...about, p_seconds: 10 }).select(),
  )
}

/**
 * Takes the first match because Playwright refuses to wait for a locator that fits several
 * elements.
 */
const words = (page: Page, text: string) => page.getByRole('article').getByText(text).first()
const picture = (page: Page) => page.getByRole('dialog').locator('img')

/** Opens the picture and tells whether it was there for ten seconds, or for how many. A wrong clock is off by a minute at least. */
async function look(page: Page, meanwhile = async () => {}) {
  // `meanwhile` runs while the picture is open, so a caller can disturb the page during the
  // countdown.
  await page.getByRole('button', { name: 'Photo, View once' }).click()
  await picture(page).waitFor()
  const shown = Date.now()
  await meanwhile()
  await picture(page).waitFor({ state: 'detached' })
  const seconds = (Date.now() - shown) / 1000
  // A picture gone after 9.8 seconds gives true. One that stayed a minute too long gives about 70,
  // and one that vanished at once about 0, so a failed comparison shows the number itself.
  return (seconds > 2 && seconds < 40) || seconds
}

test('whatever a device’s clock says, messages and pictures go at their time and nobody seems to be elsewhere', async () => {
  // Ann has to count as online and Eve as gone for ten minutes. The pattern further down takes 10
  // to 19 minutes, since the steps before it take time too.
  await seenAgo(ann, '0 s')
  await seenAgo(eve, '10 min')
  const seen = await Promise.all(
    people.map(async ({ ahead, chat, ...person }) => {
      // 'Later' is there before the page opens and comes with the first load; 'Soon' is sent to an
      // open page and has to arrive live.
      await say(chat, 'Later')
      const page = await open(person, ahead, chat)
      await Promise.all([words(page, 'Later').waitFor(), page.getByText('online', { exact: true }).waitFor()])
      const { id } = await say(chat, 'Soon')
      await words(page, 'Soon').waitFor()
      const soon = "update messages set expires_at = app.now() + interval '4 s' where id = $1"
      // The end is set by the server's clock, and `ends` notes the same moment by the test's. Half
      // a minute of difference is allowed, less than the smallest offset of one minute.
      await server.own(query => query(soon, [id]))
      const ends = Date.now() + 4000
      await words(page, 'Soon').waitFor({ state: 'detached' })
      const off = Math.abs(Date.now() - ends)

      await showOnce(chat)
      const tenSeconds = await look(page)
      // Its 300 seconds aren't over yet, so it must still stand here, even with the clock two
      // hours ahead.
      const left = await words(page, 'Later').count()

      const other = await good(eve.db.rpc('open_dm', { p_other: person.id }))
      await page.goto(`${server.url}/chat/${other}`)
      await page.getByText(/last seen 1\d min ago/).waitFor()
      return {
        ahead,
        inTime: off < MINUTE / 2 || off,
        tenSeconds,
        left,
      }
    }),
  )
  expect(seen).toEqual(CLOCKS.map(ahead => ({ ahead, inTime: true, tenSeconds: true, left: 1 })))
})

test('a call that began ten seconds before the start rings, whatever the clock', async () => {
  // One after the other: a start that has to wait for others may last as long as a call rings.
  for (const { ahead, chat, ...person } of people) {
    await good(ann.db.from('call_sessions').insert({ conversation_id: chat }).select('id').single())
    // Has no condition, so it also moves the calls of earlier rounds back by another ten seconds.
    await server.own(query => query("update call_sessions set created_at = created_at - interval '10 s'"))
    const page = await open(person, ahead, chat)
    // The click waits for the button, so it is also the check that the call rings. Declining ends
    // this call before the next round begins.
    await page.getByRole('button', { name: 'Decline' }).click()
    await page.context().close()
  }
})

test('a clock that is turned meanwhile changes nothing, and neither does the server’s', async () => {
  const { ahead: _, chat, ...person } = people[2]!
  await say(chat, 'Stays')
  const page = await open(person, 0, chat)
  await words(page, 'Stays').waitFor()
  // The new time is counted from the real one, not from the page's: the first turn leads an hour
  // ahead, the second an hour behind, a jump of two hours back. The three seconds let the page run
  // on with the turned clock.
  const turnBy = async (ms: number) => {
    await page.clock.setSystemTime(Date.now() + ms)
    await page.waitForTimeout(3000)
  }
  for (const hours of [1, -1]) {
    await showOnce(chat)
    expect(await look(page, () => turnBy(hours * 60 * MINUTE))).toBe(true)
    expect(await words(page, 'Stays').count()).toBe(1)
  }
  // An hour is more than the 300 seconds 'Stays' has, so it must go although the page's clock
  // wasn't touched.
  await server.advance(60 * MINUTE)
  await words(page, 'Stays').waitFor({ state: 'detached' })
  await showOnce(chat)
  expect(await look(page)).toBe(true)
})

test('without a line from the start on the last known difference counts', async () => {
  const { ahead, chat, ...person } = people[4]!
  await say(chat, 'Kept')
  const page = await open(person, ahead, chat)
  await words(page, 'Kept').waitFor()
  // Leaves the page time to learn the difference before the line is cut and the page loaded anew.
  await page.waitForTimeout(2000)
  await page.context().route('**/sb/**', route => route.abort())
  await page.reload()
  await writingIn(page).waitFor()
  // By the page's own clock the message ran out long ago. The second gives a wrong expiry time to
  // strike before the count.
  await page.waitForTimeout(1000)
  expect(await words(page, 'Kept').count()).toBe(1)
})

test('with a clock that is ahead, what was edited during an absence shows on old messages too', async () => {
  const { ahead, ...person } = people[3]!
  const conversation_id: string = await good(eve.db.rpc('open_dm', { p_other: person.id }))
  await server.limit('messages', 1000)
  // Enough messages that the oldest isn't in view at first and has to be scrolled to.
  const rows = Array.from({ length: 90 }, (_, n) => ({ conversation_id, body: `Message ${n}` }))
  const [first] = await good(person.db.from('messages').insert(rows).select('id, body').order('created_at'))
  const page = await open(person, ahead, conversation_id)
  await words(page, 'Message 89').waitFor()
  const old = words(page, first!.body)
  await page.mouse.move(800, 400)
  while (!(await old.isVisible())) await page.mouse.wheel(0, -300)
  // Being offline stops new requests, and cutting the sockets ends open connections, so the edit
  // below can't arrive live and has to be fetched on return.
  await page.context().setOffline(true)
  server.cutSockets()
  await page.waitForTimeout(1000)
  await good(person.db.rpc('edit_message', { p_message: first!.id, p_body: 'Edited meanwhile' }).select())
  await page.context().setOffline(false)
  await words(page, 'Edited meanwhile').waitFor()
})
