/*
 * Drives browser pages against one test server to check what invitation links, profile links,
 * channel links and QR codes lead to. Ann, Bob and Cat join once before the tests, and the tests
 * act either through the page or through a person's own `db`. Pages are closed after each test,
 * but what was written to the server stays for the tests that follow, so groups and channels carry
 * titles of their own. The helpers at the top make a group or a link as Ann; `signUp` and
 * `readCode` cover the long ways through the wizard and from a picture back to its text.
 */
import jsQR from 'jsqr'
import type { Locator, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, closePages, type Look, openApp } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'
import { coloured } from './support/pictures'

let server: TestServer
let ann: Somebody
let bob: Somebody
let cat: Somebody
beforeAll(async () => {
  // The people can join only once the server runs, and they join one after another. The semicolon
  // that starts the next statement keeps its bracket from being read as an index into this call.
  server = await startTestServer()
  ;[ann, bob, cat] = [
    await server.join('annie', 'Ann Lee'),
    await server.join('bobby', 'Bob Ray'),
    await server.join('cathy', 'Cat Fox'),
  ]
})
afterAll(async () => {
  // The app goes first, so that its pages don't outlive the server they talk to.
  await closeApp()
  await server.close()
})

afterEach(closePages)

/**
 * The path is spread in last, so it wins over a path that `look` might hold.
 */
const open = (person: Somebody, path: string, look: Look = {}) =>
  openOnline(server, person, { ...look, path })

/**
 * Several buttons may bear the same name while one screen lies over another. Elements directly
 * inside an inert one are passed over as starting points, and of the matches the last in the
 * document is taken. `exact` counts for plain strings; a RegExp matches as it is written.
 */
const button = (page: Page, name: string | RegExp) =>
  page.locator(':not([inert]) > *').getByRole('button', { name, exact: true }).last()
/**
 * Ann makes it with an empty list of members, so a test has to bring in anybody else it needs.
 */
const groupOf = async (p_title: string) =>
  (await good(ann.db.rpc('create_group', { p_title, p_member_ids: [] }))).id as string
/**
 * Gives the token that goes behind `/j/`. Without a second argument nobody has to approve; the
 * link has neither an end date nor a limit of uses.
 */
const linkTo = (p_conversation: string, p_needs_approval = false): Promise<string> =>
  good(
    ann.db.rpc('create_invite', {
      p_conversation,
      p_title: '',
      p_needs_approval,
      p_expires_at: null,
      p_usage_limit: null,
    }),
  )

/** What a phone reads in the picture of it. */
async function readCode(code: Locator) {
  const picture = (await code.screenshot()).toString('base64')
  // The browser decodes the PNG, as it has a canvas. What `evaluate` gives back is serialised, so
  // the pixels travel as a plain array and become a clamped array again for jsQR.
  const { data, width, height } = await code.page().evaluate(async picture => {
    const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${picture}`)).blob())
    const pen = new OffscreenCanvas(image.width, image.height).getContext('2d')!
    pen.drawImage(image, 0, 0)
    const { data, width, height } = pen.getImageData(0, 0, image.width, image.height)
    return { data: [...data], width, height }
  }, picture)
  // Undefined when no code is found, which lets a caller poll until the picture is readable.
  return jsQR(new Uint8ClampedArray(data), width, height)?.data
}

/** Through the wizard, with the twelve words written down. */
async function signUp(fresh: Page, velmoId: string) {
  await fresh.getByText('Get started').click()
  for (const [name, typed] of [
    ['username', velmoId],
    ['password', 'correct horse'],
    ['name', 'Nina Novak'],
  ]) {
    // Waiting for the field to have the focus also waits for the wizard's step, so each step must
    // focus its own input or this times out.
    await fresh.locator(`input[name=${name}]:focus`).fill(typed!)
    await fresh.keyboard.press('Enter')
  }
  await fresh.getByText('I wrote it down').waitFor()
  // The words have to be read now, since the next click leaves this step and one of them is asked
  // for afterwards.
  const words = await fresh
    .locator('ol li')
    .evaluateAll(items => items.map(item => item.lastChild!.textContent!))
  await fresh.getByText('I wrote it down').click()
  // The wizard counts from 1 and the array from 0: for "number 5" the answer is `words[4]`.
  const index = Number(/number (\d+)/.exec(await fresh.getByText('Enter word number').innerText())![1])
  await fresh.locator('main input').fill(words[index - 1]!)
  await fresh.keyboard.press('Enter')
  await fresh.getByText('Recovery code saved').waitFor()
  // Closes the last step; what the link led to is expected after this.
  await fresh.keyboard.press('Escape')
}

test('a private channel’s link leads a newcomer through sign-up to the invitation, once', async () => {
  const page = await open(ann, '/new-channel')
  await page.getByLabel('Name', { exact: true }).fill('Quiet notes')
  await page.getByRole('radio', { name: 'Private' }).click()
  await button(page, 'Create channel').click()
  await page.getByText('Quiet notes').first().waitFor()
  // `single()` fails on two rows, so no other test may give a conversation this title.
  const { id } = await good(ann.db.from('conversations').select('id').eq('title', 'Quiet notes').single())
  const [{ link_token }] = await good(ann.db.rpc('primary_invite', { p_conversation: id }))

  // Opened without a person, so the link is met by somebody who isn't signed in.
  const fresh = await openApp({ url: server.url, path: `/j/${link_token}` })
  await signUp(fresh, 'newcomer')
  await button(fresh, 'Subscribe').waitFor()
  await button(fresh, 'Back').click()
  await fresh.getByRole('heading', { name: 'Chats' }).first().waitFor()
  // Had the link been kept after the visitor went back, the reload would lead to the invitation
  // again instead of the list.
  await fresh.reload()
  await fresh.getByRole('heading', { name: 'Chats' }).first().waitFor()
  expect(new URL(fresh.url()).pathname).toBe('/chats')
})

test('whoever comes by a friend’s link lands at that friend, and isn’t asked who invited them', async () => {
  const page = await openApp({ url: server.url, path: '/u/annie', width: 420, height: 800 })
  await signUp(page, 'by_a_link')
  await button(page, 'Message').waitFor()
  await button(page, 'Back').click()
  const heading = page.getByRole('heading', { name: 'Chats' }).first()
  await heading.waitFor()
  const question = page.getByText('Did a friend invite you?')
  // Absence can't be waited for: a count taken at once would be 0 even if the question came a
  // moment later.
  await page.waitForTimeout(1500)
  expect(await question.count()).toBe(0)
  await page.reload()
  await heading.waitFor()
  await page.waitForTimeout(1500)
  expect(await question.count()).toBe(0)
})

test('two admins see each other decide, and whoever waits sees the answer', async () => {
  const group = await groupOf('Hikers')
  // Written straight into the table, so Bob is an admin without going through an invitation.
  await server.own(query =>
    query("insert into conversation_members values ($1, $2, 'admin', null)", [group, bob.id]),
  )
  const token = await linkTo(group, true)
  const waiting = await open(cat, `/j/${token}`)
  await button(waiting, 'Request to join').click()
  await waiting.getByText('Request sent').waitFor()
  // Both lists must show the request before anyone decides, else the second admin would have
  // nothing to press.
  const [first, second] = await Promise.all([ann, bob].map(person => open(person, `/requests/${group}`)))
  await Promise.all([first!, second!].map(page => page.getByText('Cat Fox').waitFor()))

  // The other one's answer comes too late.
  let goOn = () => {}
  // The executor runs at once, so `goOn` already releases the promise when the route below is set.
  const held = new Promise<void>(resolve => {
    goOn = resolve
  })
  await second!.route('**/rpc/decide_join_request', async route => {
    await held
    // The page may be gone by the time the request goes on, and that is no failure of the test.
    await route.continue().catch(() => {})
  })
  // Bob presses first, but his request waits in the route. Ann's approval therefore reaches the
  // server first, and his refusal meets a request that is already settled.
  await button(second!, 'Decline').click()
  await button(first!, 'Approve').click()
  await first!.getByText('No new requests').waitFor()
  await button(waiting, 'Open').waitFor()
  goOn()
  await second!.getByText('another admin has handled it').waitFor()
  await second!.keyboard.press('Escape')
  await second!.getByText('No new requests').waitFor()
  await button(waiting, 'Open').click()
  // Either wording will do. `first()` is needed because both may be there, and a locator that
  // matches two elements fails when waited for.
  await waiting.getByText('Cat Fox joined the group').or(waiting.getByText('You joined')).first().waitFor()
})

test('each kind of link shows where it leads as soon as the network is back', async () => {
  await server.makeChannel('Mountains', ann)
  const { handle } = await good(
    ann.db.from('conversations').select('handle').eq('title', 'Mountains').single(),
  )
  const token = await linkTo(await groupOf('Lakes'))
  // Each row holds the path, the one call that is cut off, and the name that must appear. The
  // profile's path is written with a capital although she joined as `annie`, so case must not
  // matter.
  for (const [path, call, name] of [
    [`/j/${token}`, 'peek_invite', 'Lakes'],
    ['/u/Annie', 'search_profiles', 'Ann Lee'],
    [`/c/${handle}`, 'find_channel', 'Mountains'],
  ] as const) {
    // Bob's name shows that the app has loaded him before any call is cut off.
    const page = await open(bob, '/settings', { width: 420, height: 800 })
    await page.getByText('Bob Ray').first().waitFor()
    await page.route(`**/rpc/${call}*`, route => route.abort().catch(() => {}))
    await page.goto(`${server.url}${path}`)
    await button(page, 'Try again').waitFor()
    // Has to name the same pattern as `route` did, or the call stays blocked.
    await page.unroute(`**/rpc/${call}*`)
    // The browser never really went offline, so the event is sent by hand. "Try again" isn't
    // pressed: the page has to recover by itself.
    await page.evaluate(() => window.dispatchEvent(new Event('online')))
    await page.getByText(name).first().waitFor()
  }
})

test('scanners read both codes in light and dark, with a picture in the middle and without', async () => {
  const group = await groupOf('Codes')
  const token = await linkTo(group)
  const { db, id } = ann
  // Two ranges for the two looks: one runs from 0 to 23, the other starts and ends at 23 and so
  // spans nothing.
  for (const night of [
    { nightFrom: 0, nightTo: 23 },
    { nightFrom: 23, nightTo: 23 },
  ]) {
    const look = { storage: { 'velmo.appearance': JSON.stringify(night) } }
    for (const person of [ann, bob]) {
      const page = await open(person, '/invite', look)
      // True just once, for Ann in the first round (23 > 0; later 23 > 23 fails). Her picture then
      // stays for the second round, while Bob goes without one in both.
      if (person === ann && night.nightTo > night.nightFrom) {
        const [picture] = await coloured(page, 1)
        const p_path = `${id}/g/1.jpg`
        await db.storage.from('velmo-avatars').upload(p_path, Buffer.from(picture!.base64, 'base64'))
        const face = { p_conversation: null, p_path, p_video_path: null, p_duration_ms: null }
        expect((await db.rpc('avatar_add', face)).error).toBeNull()
        await page.reload()
      }
      const code = page.getByRole('img', { name: /\/u\// })
      const paper = code.locator('..')
      // The code alone isn't enough: the middle must be drawn before the screenshot. That is Ann's
      // image, or for Bob the second svg, as `nth` counts from 0.
      await paper.locator(person === ann ? 'img' : 'svg >> nth=1').waitFor()
      // The parent is photographed, not the code itself, so that what surrounds the code is in the
      // picture too.
      expect(await readCode(paper)).toBe(await code.getAttribute('aria-label'))
    }
    const page = await open(ann, `/invites/${group}`, look)
    await button(page, /joined/).click()
    await page.getByRole('dialog').getByText('QR code').click()
    const link = page.getByRole('img', { name: token })
    await link.waitFor()
    // The sheet is still coming in.
    await expect.poll(() => readCode(link.locator('..'))).toMatch(new RegExp(`^https://.+/j/${token}$`))
  }
})

test.each([1180, 420])(
  'a new group at %i px opens behind the names of those who could not be added',
  async width => {
    // Bob and Cat let everyone add them. Sam Shy, who joins next, doesn't, and so ends up among
    // those not added.
    for (const { db } of [bob, cat]) await db.rpc('set_group_invites', { p_value: 'everyone' })
    // The random part keeps the handle free on a repeated run, and the width tells the two runs'
    // names apart.
    const shy = await server.join(`shy_${crypto.randomUUID().slice(0, 8)}`, `Sam Shy ${width}`)
    const page = await open(ann, '/new-group', { width, height: 820 })
    await page.getByPlaceholder('Circle name').fill(`Trip ${width}`)
    const search = page.getByPlaceholder('Find by name')
    for (const [handle, name] of [
      ['bobby', 'Bob Ray'],
      ['cathy', 'Cat Fox'],
      [shy.velmoId, `Sam Shy ${width}`],
    ]) {
      await search.fill(handle!)
      await page.getByRole('checkbox', { name: new RegExp(name!) }).click()
    }
    await page.getByText('3 selected').waitFor()
    await button(page, 'Create circle').click()
    await page.getByText(`Not added: Sam Shy ${width}.`).waitFor()
    await page.keyboard.press('Escape')
    await writingIn(page).waitFor()
    // At 1180 the chat opens beside the list under `/chats`, at 420 on a screen of its own under
    // `/chat/`.
    expect(new URL(page.url()).pathname).toMatch(width > 1000 ? /^\/chats/ : /^\/chat\//)

    // Whom one could not add comes by the link that stands there from the start.
    const trip = ann.db.from('conversations').select('id').eq('title', `Trip ${width}`)
    // Takes the newest of that title, so one left by an earlier attempt doesn't make `single()`
    // fail.
    const { id } = await good(trip.order('updated_at', { ascending: false }).limit(1).single())
    for (const [place, way] of [
      [id, 'Join'],
      [await server.makeChannel('News', ann), 'Subscribe'],
    ]) {
      await page.goto(`${server.url}/invites/${place}`)
      const link = page.getByText(/\/j\//)
      // What follows `/j/` in the shown text is the token, which the shy one then opens as a link.
      const there = await open(shy, `/j/${(await link.textContent())!.split('/j/')[1]}`)
      await button(there, way!).click()
      // The click doesn't tell when the server has taken it in, so the count is asked for, as the
      // new member, until there is one.
      await expect
        .poll(() => shy.db.rpc('member_count', { p_conversation: place }).then(({ data }) => data))
        .toBeTruthy()
    }
  },
)

test('the question who invited a newcomer stands there from the first picture and moves nothing below it', async () => {
  const newcomer = await server.join('new_here')
  await good(newcomer.db.rpc('create_group', { p_title: 'Hiking', p_member_ids: [] }))
  const page = await openOnline(server, newcomer, { path: '/chats', width: 420, height: 800 })
  const question = page.getByText('Did a friend invite you?')
  // In a narrow window the chat covers the list, so the question can only be asked to be attached
  // here, not visible.
  await page.getByText('Hiking').click()
  // It comes while one is elsewhere, also when the answer does.
  await question.waitFor({ state: 'attached' })
  await button(page, 'Back').click()
  await question.waitFor()

  // Runs before the page's own scripts at the next load, which is the reload below, so it watches
  // from the first frame on.
  await page.context().addInitScript(() => {
    const tops = new Set<number>()
    Object.assign(window, { tops })
    const look = () => {
      const next = [...document.querySelectorAll('section section')].find(each =>
        each.textContent?.includes('Invite your friends'),
      )
      // A set keeps each height once. Rounding keeps fractions of a pixel from counting as a move.
      if (next) tops.add(Math.round(next.getBoundingClientRect().top))
      requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
  // Listened for before the reload, else a quick answer could slip by.
  const answered = page.waitForResponse(/inviter_pending/)
  await page.reload()
  await answered
  // Leaves time for a late shift to be recorded.
  await page.waitForTimeout(500)
  expect(await question.isVisible()).toBe(true)
  // One height means that the section was found and never moved; none at all would fail too.
  expect(await page.evaluate(() => [...(window as unknown as { tops: Set<number> }).tops])).toHaveLength(1)

  await page.locator('section', { has: question }).getByRole('button', { name: 'Close' }).last().click()
  await question.waitFor({ state: 'detached' })
})
