/*
 * Plays moderation through from both sides: staff who judge reports in their own pages, and people
 * whose messages, access or chats are affected. The tests share one server and build on each
 * other. The first sets up the second factor of the staff account and keeps its secret, the second
 * signs in with it, the third bans Bob, and the last works with a new person. Reports, uploads and
 * bans are made through the API or the database, while what people then see is checked in the
 * browser.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { codeAt } from '../server/factors'
import { makeStaff } from '../server/staff'
import { good, readBase32, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'

let server: TestServer
let ann: Somebody
let bob: Somebody
let cat: Somebody
let warden: Somebody
let group: string

beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, cat, warden] = await Promise.all([
    server.join('annie', 'Anna Berg'),
    server.join('bobby', 'Bob Hart'),
    server.join('catrin', 'Catrin Moss'),
    server.join('warden', 'Velmo Help'),
  ])
  // Set before the group is made, as `create_group` names both of them as members.
  for (const { db } of [bob, cat]) await db.rpc('set_group_invites', { p_value: 'everyone' })
  const given = { p_title: 'Allotments', p_member_ids: [bob.id, cat.id] }
  group = (await good(ann.db.rpc('create_group', given))).id
  // The rights are given directly in the database, on the server's own connection and not through
  // any person's session.
  await server.own(query => makeStaff(query, 'warden'))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

/**
 * By default the report is about Bob and no message. `about` is spread last, so a `p_message` in
 * it replaces the null. An error from the server fails the test right here.
 */
const report = (person: Somebody, reason: string, about: object, details = '') =>
  person.db
    .rpc('report_content', {
      p_conversation: group,
      p_message: null,
      p_user: bob.id,
      p_reason: reason,
      p_details: details,
      ...about,
    })
    .then(({ error }) => expect(error).toBeNull())

/**
 * Two steps: the first request announces kind and size and gets an address, the second puts the
 * bytes there and gets a receipt. The message is later sent with the receipt, not with the file.
 */
async function upload(person: Somebody, kind: string, name: string) {
  const bytes = await readFile(`server/samples/${name}`)
  const send = async (method: string, url: string, body: string | Buffer) => {
    const headers = { authorization: `Bearer ${person.token}` }
    const answer = await fetch(url, { method, headers, body: body as BodyInit })
    return answer.json()
  }
  // The size is that of the bytes just read, so what is announced and what is put agree.
  const asked = JSON.stringify({ conversation: group, kind, size: bytes.length, name })
  const { url } = await send('POST', `${server.url}/v1/uploads`, asked)
  return (await send('PUT', url, bytes)).receipt as string
}

async function sendFilm(person: Somebody) {
  // Film and poster are uploaded separately, and each yields its own receipt. The result is the id
  // of the new message, which the reports refer to.
  const [p_receipt, p_poster_receipt] = [
    await upload(person, 'video', 'note.mp4'),
    await upload(person, 'poster', 'note.jpg'),
  ]
  const film = { p_conversation: group, p_receipt, p_poster_receipt, p_body: 'Watch this', p_reply_to: null }
  return good(
    person.db.rpc('send_file', {
      ...film,
      p_mime: 'video/mp4',
      p_width: 400,
      p_height: 400,
      p_duration_ms: 2000,
    }),
  )
}

/**
 * The filter goes by text, so it can match several groups, for example two cards about the same
 * person; callers pick one with `first` or `nth`.
 */
const card = (page: Page, text: string) => page.getByRole('group').filter({ hasText: text })

/**
 * Counts the codes typed so far, over all the tests here, because the server's clock is moved on
 * by the same number of half minutes and is never set back.
 */
let codes = 0
let secret: string
/** Types the code of the next half minute, which has not been used. */
async function pass(page: Page) {
  // A code counts once, so the clock of the server moves on before each new one. The code is
  // computed for the same shifted time: at the second call 60 000 ms are added, which is two steps
  // of 30 s ahead of the real clock.
  await server.advance(30_000)
  codes += 1
  // The keys go to whatever has the focus, so typing must wait until the field has it.
  await page.locator('input[name=code]:focus').waitFor()
  await page.keyboard.type(codeAt(readBase32(secret), Math.floor((Date.now() + codes * 30_000) / 30_000)))
  await page.keyboard.press('Enter')
}

const pill = (page: Page, text: string, name: string) =>
  card(page, text).first().getByRole('button', { name })

test('staff set up a factor, and take a film down, put it back and erase it', async () => {
  const film = await sendFilm(bob)
  // A reaction from somebody else, to see later that putting the film back brings back what hung
  // on it.
  await good(cat.db.from('message_reactions').insert({ message_id: film, emoji: '👍' }).select('emoji'))
  await report(ann, 'violence', { p_message: film }, 'My children saw this.')
  // A second report about the same film, which has to be counted on one card and not merely listed
  // apart.
  await report(cat, 'violence', { p_message: film })
  const sticker = { conversation_id: group, body: 'velmi-cloud/facepalm', message_type: 'sticker' }
  const { id: p_message } = await good(bob.db.from('messages').insert(sticker).select('id').single())
  await report(ann, 'other', { p_message }, 'Such a cat')
  // Two members have the chat open, so that taking down and restoring can be watched live from
  // outside.
  const chats = [
    await openOnline(server, ann, { path: `/chat/${group}` }),
    await openOnline(server, cat, { path: `/chat/${group}` }),
  ]
  for (const chat of chats) await chat.getByRole('main').getByText('Watch this').first().waitFor()

  const page = await openOnline(server, warden, { path: '/mod' })
  // A second window of the same staff account, open while the factor is set up, to see at the end
  // that it is still signed in.
  const other = await openOnline(server, warden, { path: '/settings', context: page.context() })
  await page.getByRole('button', { name: 'Set up' }).press('Enter')
  secret = (await page.getByRole('button', { name: 'Copy the key' }).textContent())!
  await pass(page)
  const first = card(page, 'My children').first()
  await first.getByText('Reports about the same thing: 2').waitFor()
  await card(page, 'Such a cat').locator('img[src*=facepalm]').waitFor()
  // The sticker has to appear as a picture; its internal name is of no use to the reader of a
  // report.
  expect(await card(page, 'Such a cat').textContent()).not.toContain('velmi-cloud')
  // The key is shown once for copying and must not remain in cookies or local storage.
  expect(JSON.stringify(await page.context().storageState())).not.toContain(secret)
  const opened = page.context().waitForEvent('page')
  await first.getByRole('button', { name: 'Video' }).click()
  const player = await opened
  await player.locator('video').waitFor()
  // Kept beyond the closing of the tab: the same address is fetched again after the film is taken
  // down, and once more after it is erased.
  const link = player.url()
  expect((await fetch(link)).headers.get('content-type')).toBe('video/mp4')
  await player.close()

  // What arrives late moves no button away from under the pointer.
  let answer = () => {}
  const held = new Promise<void>(resolve => {
    answer = resolve
  })
  // Holds the media back until `answer` is called, so the cards are first drawn without their
  // pictures.
  await page.route('**/mod_report_media', async route => {
    await held
    await route.continue().catch(() => {})
  })
  await page.reload()
  await page.bringToFront()
  const aimed = card(page, 'Bob Hart').nth(1).getByRole('button', { name: 'For 7 days' })
  await aimed.hover()
  // The place is measured before the pictures come and compared after they are there. Room must
  // therefore be kept for them from the start.
  const { y } = (await aimed.boundingBox())!
  answer()
  await page.getByRole('button', { name: 'Video' }).nth(1).waitFor()
  await expect.poll(async () => (await aimed.boundingBox())!.y).toBeCloseTo(y, 0)

  // The answer is lost, and the next press finds it done.
  await page.route('**/mod_delete_message', async route => {
    // The request does reach the server and is carried out there; then the page is told that it
    // failed. So the page believes that nothing happened, and the second press must cope with work
    // already done.
    await route.fetch().catch(() => {})
    await route.abort().catch(() => {})
  })
  await pill(page, 'My children', 'Take down').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Done' }).click()
  await page.unroute('**/mod_delete_message')
  await pill(page, 'My children', 'Take down').click()
  // Gone from both open chats without a reload.
  for (const chat of chats)
    await chat.getByRole('main').getByText('Watch this').first().waitFor({ state: 'detached' })
  await first.getByRole('button', { name: 'Take down', pressed: true }).waitFor()
  // Links from before are dead, and both cards about it have new ones.
  expect((await fetch(link)).status).toBe(404)
  const poster = page.getByRole('button', { name: 'Video' }).nth(1).locator('img')
  await expect.poll(async () => (await fetch((await poster.getAttribute('src'))!)).status).toBe(200)
  // One has the chat open, the other has left it.
  await chats[1]!.getByRole('button', { name: 'Back' }).first().click()
  await pill(page, 'My children', 'Restore').click()
  await first.getByRole('button', { name: 'Take down', pressed: false }).waitFor()
  await chats[1]!.getByText('Allotments').first().click()
  for (const chat of chats) {
    await chat.getByRole('main').getByText('Watch this').last().waitFor()
    await chat.getByRole('main').getByText('👍').last().waitFor()
  }

  // Measured while the card still has its buttons, to compare with the closed card below.
  const { height } = (await first.boundingBox())!
  await pill(page, 'My children', 'Erase for good').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Done' }).click()
  // The others rest while it runs, this one once the card is closed.
  await first.getByRole('button', { name: 'Erase for good', disabled: true }).waitFor()
  // The card that was closed keeps its room: the next press must not hit the one below.
  expect(await first.boundingBox()).toMatchObject({ height })
  await server.advance(0)
  expect((await fetch(link)).status).toBe(404)
  // The other window has taken the new session as it takes any.
  await other.getByText('Velmo Help').first().waitFor()
  await other.close()
  await page.reload()
  await card(page, 'Bob Hart').first().waitFor()
  // The steps above cause failures on purpose, such as dead links and an aborted request. Those
  // are filtered out, and anything else the page has logged fails the test.
  expect(page.errors.filter(each => !/status of 40|ERR_FAILED/.test(each))).toEqual([])
})

test('the entry shows what the server says of this very session, and all is done by keyboard', async () => {
  // Ann is no staff: she is told so, and is not offered a factor to set up.
  const plain = await openOnline(server, ann, { path: '/mod' })
  await plain.getByText('This account has no operator rights.').waitFor()
  expect(await plain.getByRole('button', { name: 'Set up' }).count()).toBe(0)

  // The factor that was set up elsewhere is asked for, and no second one offered.
  const page = await openOnline(server, await server.signIn('warden'), { path: '/mod' })
  const { keyboard } = page
  await page.locator('input[name=code]:focus').waitFor()
  // Three digits and a space are too few and are turned down on the page. The text stays, so the
  // three typed next complete it to six digits, and that wrong code gets the other message.
  await keyboard.type('12 3')
  await keyboard.press('Enter')
  await page.getByText('A six-digit code').waitFor()
  await keyboard.type('456')
  await keyboard.press('Enter')
  await page.getByText('The code did not match').waitFor()
  // Selects what is in the field, so that the code typed next replaces it instead of being added
  // to it.
  await keyboard.press('ControlOrMeta+A')
  await pass(page)
  await page.getByRole('tab', { name: 'Reports' }).waitFor()
  // The number of stops before the tabs is left open, up to six. If none of them is a tab, the
  // steps that follow fail.
  for (let presses = 0; presses < 6; presses++) {
    await keyboard.press('Tab')
    if (await page.locator('[role=tab]:focus').count()) break
  }
  // From the tab that has the focus the arrow moves to the next one and Enter opens it; the typing
  // that follows needs its search field to take the focus by itself.
  await keyboard.press('ArrowRight')
  await keyboard.press('Enter')
  await keyboard.type('catrin')
  await keyboard.press('Enter')
  await card(page, 'Catrin Moss').waitFor()
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  await keyboard.press('Enter')
  await card(page, 'Catrin Moss').getByText('banned', { exact: true }).waitFor()
  // Pressed again without moving: the focus has to stay on the button after the ban, so that the
  // same key starts to lift it.
  await keyboard.press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: 'Done' }).press('Enter')
  await card(page, 'Catrin Moss').getByRole('button', { name: 'For 7 days' }).waitFor()
})

test('a banned person’s windows are signed out at once, and signing in says why', async () => {
  const [one, two] = [
    await openOnline(server, bob, { path: `/chat/${group}` }),
    await openOnline(server, bob),
  ]
  await one.getByPlaceholder('Message').first().waitFor()
  await two.getByRole('heading', { name: 'Chats' }).first().waitFor()
  await server.own(async query => {
    // The ban acts in the name of the person set here. The last argument limits the setting to the
    // current transaction, so it has to share one with the ban that follows.
    await query("select set_config('velmo.person', $1, true)", [warden.id])
    await query("select app.ban($1, app.now() + interval '7 days', null, 'test')", [bob.id])
  })
  // Nine seconds, which is less than the ten that waiting for a profile would take; a window that
  // waits for it fails here.
  const isOut = (page: Page) =>
    page.getByRole('button', { name: 'I already have' }).waitFor({ timeout: 9000 })
  await Promise.all([one, two].map(isOut))
  // One that only starts now waits for nobody's profile, which would take 10 s.
  const fresh = await openOnline(server, bob)
  await isOut(fresh)
  // With the right password the sign-in is still refused, and the reason given is the ban and not
  // a wrong password.
  await one.getByRole('button', { name: 'I already have' }).click()
  await one.locator('input[name=username]:focus').fill('bobby')
  await one.keyboard.press('Enter')
  await one.locator('input[name=password]:focus').fill('correct horse')
  await one.keyboard.press('Enter')
  await one.getByText('Your access is restricted for breaking the rules').waitFor()
})

test('whoever writes where the staff close the place sees why, and finds their words once it is open again', async () => {
  // Marks the warden's sessions as confirmed by a second factor, so that the calls below need no
  // code typed in a browser.
  await server.own(query => query('update app.sessions set aal2 = true where user_id = $1', [warden.id]))
  // Somebody new, because Bob is banned by now.
  const dora = await server.join('dorada', 'Dora Holt')
  await dora.db.rpc('set_group_invites', { p_value: 'everyone' })
  const given = { p_title: 'Greenhouse', p_member_ids: [dora.id] }
  const { id: group } = await good(ann.db.rpc('create_group', given))
  const channel = await server.makeChannel('Beds', ann, [dora])
  const row = { conversation_id: channel, sender_id: ann.id, body: 'What grows?' }
  const { id: post } = await good(ann.db.from('messages').insert(row).select('id').single())
  // Two different fields to write in, a group chat and the comments under a post. Both have to
  // behave alike when their conversation is closed.
  const places = [
    { path: `/chat/${group}`, place: group, field: 'Message' },
    { path: `/comments/${post}?conv=${channel}`, place: channel, field: 'Your comment' },
  ]
  const pages = await Promise.all(places.map(({ path }) => openOnline(server, dora, { path })))
  // Closes or opens both places at once, in the name of the staff account.
  const freeze = (p_frozen: boolean) =>
    Promise.all(
      places.map(({ place }) => good(warden.db.rpc('mod_freeze', { p_conversation: place, p_frozen }))),
    )
  const field = (n: number) => pages[n]!.getByPlaceholder(places[n]!.field)
  // Typed before the freeze and not sent, so the words exist nowhere but in the draft.
  for (const n of [0, 1]) await field(n).fill('Half a thought')
  await freeze(true)
  for (const [n, page] of pages.entries()) {
    await page.getByText('You can’t post here').waitFor()
    // The field is removed altogether, not just disabled, so the draft has to be kept outside it.
    expect(await field(n).count()).toBe(0)
  }
  await freeze(false)
  for (const n of [0, 1]) await expect.poll(() => field(n).inputValue()).toBe('Half a thought')

  // The same again for another reason: here the author closes the comments of a single post. The
  // notice is a different one, and the draft has to outlast this as well.
  await good(ann.db.rpc('set_post_comments', { p_message: post, p_off: true }))
  await pages[1]!.getByText('Comments on this post are closed').waitFor()
  await good(ann.db.rpc('set_post_comments', { p_message: post, p_off: false }))
  await expect.poll(() => field(1).inputValue()).toBe('Half a thought')
})
