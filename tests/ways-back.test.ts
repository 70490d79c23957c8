import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, password, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, type Look, newPerson, openApp } from './support/app'
import { sessionOf } from './support/online'
import { writingIn } from './support/open-chat'

let server: TestServer
let ann: Somebody
let bob: Somebody
let cat: Somebody
let withBob: string
let withCat: string
let group: string
let invitation: string

const HOST = 'https://velmo.example'

beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, cat] = await Promise.all([
    server.join('annie', 'Ann Lee'),
    server.join('bobby', 'Bob Ray'),
    server.join('cathy', 'Cat Fox'),
  ])
  withBob = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  withCat = await good(ann.db.rpc('open_dm', { p_other: cat.id }))
  // Nobody else is put into the group, and the channel below has no other follower yet, so the
  // links to them first offer joining and subscribing.
  group = (await good(cat.db.rpc('create_group', { p_title: 'Rowers', p_member_ids: [] }))).id
  await good(
    cat.db.rpc('create_channel', {
      p_title: 'Boats',
      p_handle: 'boats',
      p_description: null,
      p_public: true,
    }),
  )
  const invite = { p_title: '', p_needs_approval: false, p_expires_at: null, p_usage_limit: null }
  invitation = await good(cat.db.rpc('create_invite', { p_conversation: group, ...invite }))
  const say = async (conversation_id: string, lines: string[]) => {
    // One insert after the other, so the lines stand in the chat in the order given here.
    for (const body of lines) await bob.db.from('messages').insert({ conversation_id, body }).select('id')
  }
  await say(withBob, [
    '#boats',
    `${HOST}/u/cathy`,
    `${HOST}/c/boats`,
    `${HOST}/j/${invitation}`,
    `${HOST}/u/nobody_x`,
  ])
  await cat.db
    .from('messages')
    .insert({ conversation_id: withCat, body: `${HOST}/u/bobby` })
    .select('id')
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

/** A page to which the desktop shell can hand links: Ann's, or nobody's. */
async function open(path: string, look: Look = {}) {
  // `look` comes last, so a storage in it replaces Ann's session: `{ storage: {} }` gives a page
  // where nobody is signed in.
  const context = await newPerson({ storage: sessionOf(ann), ...look })
  // Runs before the page's own scripts, so the bridge is there when they look for it. It keeps the
  // function they register as `window.fromOutside`, for the helper below to call.
  await context.addInitScript(() => {
    const bridge = {
      onOpenPath: (open: (path: string) => void) => Object.assign(window, { fromOutside: open }),
    }
    Object.assign(window, { velmoDesktop: bridge })
  })
  return openApp({ url: server.url, context, path })
}
const fromOutside = (page: Page, path: string) =>
  page.evaluate(path => (window as unknown as { fromOutside(path: string): void }).fromOutside(path), path)

/**
 * A wide window names the chat in the query, a narrow one in the path: `/chats?chat=x` gives `x`,
 * `/chat/x` gives `/chat/x`, and a plain `/chats` stays `/chats`.
 */
const shown = (page: Page) => {
  const { pathname, searchParams } = new URL(page.url())
  return searchParams.get('chat') ?? pathname
}
/**
 * Looks in the messages only, as the list of chats can show the same words. Part of the text is
 * enough, so `/u/cathy` finds the full address.
 */
const link = (page: Page, text: string) => page.getByRole('main').locator('article').getByText(text).last()
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last()

test('in a wide window a hashtag leaves the chat open, and Back leads from each link to where it was pressed', async () => {
  const page = await open(`/chats?chat=${withBob}`)
  const isAt = (place: string) => expect.poll(() => shown(page)).toBe(place)
  // A page that only a test has signed in learns later than others whose it is, and draws the chat anew.
  await link(page, '#boats').waitFor()
  // Marks the element itself. If the chat were drawn anew, a new field without the mark would take
  // its place, even with the same address.
  await writingIn(page).evaluate(field => Object.assign(field, { isSame: true }))
  await link(page, '#boats').click()
  await expect.poll(() => page.locator('input').first().inputValue()).toBe('#boats')
  expect(await writingIn(page).evaluate(field => 'isSame' in field)).toBe(true)
  await isAt(withBob)

  // Path of the link, the button it offers, and where that leads. The channel is only looked into
  // and not subscribed to, so its place is the list, with no chat in the address.
  const ways = [
    ['/u/cathy', 'Message', withCat],
    ['/c/boats', 'Subscribe', '/chats'],
    [`/j/${invitation}`, 'Join', group],
  ] as const
  for (const [path, name, end] of ways)
    for (const press of [() => link(page, path).click(), () => fromOutside(page, path)]) {
      await press()
      await button(page, name).or(button(page, 'Open')).waitFor()
      if (end !== '/chats') await button(page, name).or(button(page, 'Open')).click()
      await isAt(end)
      // One step back has to be enough, though two presses led here: the link and the button.
      await page.goBack()
      await isAt(withBob)
      await writingIn(page).waitFor()
    }
})

test('Back closes a channel that one only looks into, and stays with the list', async () => {
  // Starts outside the chats, so that a Back which goes one step too far would end in the calls
  // and be noticed.
  const page = await open('/calls')
  await page.getByRole('tab', { name: /^Chats/ }).click()
  await page.locator('input').first().fill('boats')
  await page.getByRole('button', { name: /@boats/ }).click()
  await button(page, 'Subscribe').waitFor()
  await page.goBack()
  await button(page, 'Subscribe').waitFor({ state: 'detached' })
  await expect.poll(() => shown(page)).toBe('/chats')
})

test('a link from outside asks before it takes away half a poll', async () => {
  const page = await open(`/chats?chat=${withBob}`)
  await button(page, 'Attach').click()
  await page.getByRole('tab', { name: 'Poll' }).click()
  const question = page.getByRole('dialog').locator('input, textarea').first()
  await question.fill('Who rows?')
  // The person's card may open over the poll. Only going on to the chat would take the poll away,
  // so the question comes with that press.
  await fromOutside(page, '/u/cathy')
  await button(page, 'Message').click()
  const leave = button(page, 'Leave')
  await leave.waitFor()
  await page.keyboard.press('Escape')
  await leave.waitFor({ state: 'detached' })
  // Escape means staying: question and address are as before, and the same link can be tried
  // again.
  expect([await question.inputValue(), shown(page)]).toEqual(['Who rows?', withBob])
  // It leads to where the poll is.
  await fromOutside(page, '/u/bobby')
  await button(page, 'Message').click()
  // `count` does not wait, so a question that comes late gets half a second to appear before its
  // absence is checked.
  await page.waitForTimeout(500)
  expect([await leave.count(), await question.inputValue()]).toEqual([0, 'Who rows?'])
  await fromOutside(page, '/u/cathy')
  await button(page, 'Message').click()
  await leave.click()
  await expect.poll(() => shown(page)).toBe(withCat)
})

test('what answers late opens nothing where one has gone on', async () => {
  const { data: told } = await cat.db
    .from('messages')
    .insert({ conversation_id: withCat, body: 'Listen' })
    .select('id')
    .single()
  // A forwarded message names its author, which gives the second thing to press beside the
  // mention.
  await good(ann.db.rpc('forward_text', { p_message: told!.id, p_to: withBob }))
  await bob.db.from('messages').insert({ conversation_id: withBob, body: 'Ask @cathy' }).select('id')
  const page = await open(`/chats?chat=${withBob}`)
  for (const pressed of ['@cathy', 'Cat Fox']) {
    await link(page, pressed).waitFor()
    // Answers about people are held back for 1.5 seconds until `end` is called, which leaves time
    // to go elsewhere in between.
    const end = server.fail({ on: 'rpc/(search|find)_people|rpc/forward_link|profiles', delayMs: 1500 })
    await link(page, pressed).click()
    await page
      .getByRole('button', { name: /^Cat Fox/ })
      .first()
      .click()
    // Longer than two delayed answers in a row, 3 seconds, so even a second request that follows
    // the first has come back by now.
    await page.waitForTimeout(3500)
    expect(shown(page)).toBe(withCat)
    end()
    await page.goBack()
    // The counter-check: with prompt answers the same press does open the person. Without it, a
    // link that does nothing would pass too.
    await link(page, pressed).click()
    await page.waitForURL('**/person/**')
    await page.goBack()
  }
  await link(page, '/c/boats').click()
  server.fail({ on: 'rpc/subscribe_channel', times: 1, delayMs: 1500 })
  await button(page, 'Subscribe').click()
  const row = (name: RegExp) => page.getByRole('button', { name }).first()
  await row(/^Cat Fox/).click()
  // The channel's row in the list tells that the late subscription went through. Only then does it
  // mean something that the other chat is still open.
  await row(/^Boats/).waitFor()
  await page.waitForTimeout(500)
  expect(shown(page)).toBe(withCat)
})

test('in a narrow window a dead link leads back to its chat, and chats that link to each other stay open', async () => {
  const page = await open(`/chat/${withBob}`, { width: 420, height: 800 })
  await link(page, '/u/nobody_x').click()
  await page.getByText('Nobody found').waitFor()
  await button(page, 'Back').click()
  await expect.poll(() => shown(page)).toBe(`/chat/${withBob}`)
  const follow = async (path: string, id: string) => {
    await link(page, path).click()
    await button(page, 'Message').click()
    await expect.poll(() => shown(page)).toBe(`/chat/${id}`)
  }
  // The two chats link to each other, so the way is Bob, Cat, Bob. Back must lead to Cat's chat,
  // which means that the second visit to Bob's did not swallow the first.
  await follow('/u/cathy', withCat)
  await follow('/u/bobby', withBob)
  await page.goBack()
  await expect.poll(() => shown(page)).toBe(`/chat/${withCat}`)
})

test('a link from outside waits while somebody signs in, and covers nothing of what they type', async () => {
  const page = await open('/', { storage: {} })
  await page.getByText('I already have').click()
  // Waits for the field to have the focus by itself, as somebody who types would need it.
  const field = page.locator('input[name=username]:focus')
  await field.fill('bobby')
  await fromOutside(page, '/u/cathy')
  // Time for the link to do harm: it must neither cover the form nor empty the field. It is
  // followed only after the password.
  await page.waitForTimeout(700)
  expect(await page.locator('input[name=username]').inputValue()).toBe('bobby')
  await page.locator('input[name=username]').press('Enter')
  await page.locator('input[name=password]:focus').fill(password)
  await page.keyboard.press('Enter')
  await page.getByText('@cathy').waitFor()
})
