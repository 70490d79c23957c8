/*
 * Drives the app in a browser, against a test server, through the screens where an owner runs a
 * group or channel: blocking, appointing, settings, privacy. One server and three accounts serve
 * the whole file, and the tests that use them make their own conversations, so they don't depend
 * on each other's data. Several open pages for more than one person, or ask the server directly,
 * to see whether a change has arrived elsewhere. Routes refuse, cut or hold back single requests
 * to bring about failures and races that would otherwise be a matter of luck.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, closePages, openApp } from './support/app'
import { openOnline } from './support/online'

/**
 * Filled in `beforeAll`, so these can be read inside tests and helpers, but not while the module
 * itself is being loaded.
 */
let server: TestServer
let ann: Somebody
let bob: Somebody
let cat: Somebody
// The semicolon in front of the array is needed: without it the bracket would be read as an index
// into the result of the line above.
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, cat] = [
    await server.join('annie', 'Ann Lee'),
    await server.join('bobby', 'Bob Ray'),
    await server.join('cathy', 'Cat Fox'),
  ]
})
// Pages go before the server they talk to.
afterAll(async () => {
  await closeApp()
  await server.close()
})

afterEach(closePages)

const open = (person: Somebody, path: string) => openOnline(server, person, { path })

/** A public group or channel of Ann's with the two others. */
async function place(title: string, kind = 'channel') {
  // The update runs for the default kind as well, because its `returning` clause is what brings
  // the handle back. The id was made a line earlier, so there is a row to find.
  const id = await server.makeChannel(title, ann, [bob, cat])
  const sql = 'update conversations set kind = $2 where id = $1 returning handle'
  const [row] = await server.own(query => query(sql, [id, kind]))
  return { id, handle: row!.handle as string }
}

/**
 * A string matches as part of the name and in any case. Where a dialog repeats the name of a
 * button underneath it, `last` takes the one that comes later in the document.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last()
const choose = (page: Page, text: string) => page.getByRole('dialog').getByText(text, { exact: true }).click()

test('whoever is blocked is out at once, with all they wrote, and reads why until it ends', async () => {
  const { id, handle } = await place('Hikers', 'group')
  await good(bob.db.from('messages').insert({ conversation_id: id, body: 'Spam and eggs' }).select('id'))
  // Bob watches his list and Cat the chat itself. Both must have drawn what is to vanish before
  // the block is made, or the counts of zero further down would prove nothing.
  const [theirs, others] = [await open(bob, '/chats'), await open(cat, `/chat/${id}`)]
  await theirs.getByText('Hikers').waitFor()
  await others.getByText('Spam and eggs').first().waitFor()

  const page = await open(ann, `/members/${id}`)
  await button(page, /Bob Ray/).click()
  await choose(page, 'Block')
  const sheet = page.getByRole('dialog', { name: 'Block', exact: true })
  await sheet.getByRole('radio', { name: '1 hour' }).click()
  await sheet.getByRole('textbox').fill('Too loud')
  await sheet.getByRole('switch').click()
  // Refused first: the sheet stays as it was.
  await page.route('**/rpc/ban_member', route =>
    route.fulfill({ status: 400, json: { message: 'ban_past' } }),
  )
  await sheet.getByRole('button', { name: 'Block', exact: true }).click()
  await page.getByText('That block time has already passed').waitFor()
  // Escape closes the message and not the sheet below it, which is why the reason can still be
  // read from the textbox.
  await page.keyboard.press('Escape')
  expect(await sheet.getByRole('textbox').inputValue()).toBe('Too loud')
  await page.unroute('**/rpc/ban_member')
  await sheet.getByRole('button', { name: 'Block', exact: true }).click()
  await sheet.waitFor({ state: 'detached' })
  await expect.poll(() => page.getByText('Bob Ray').count()).toBe(0)

  // Neither page is reloaded here: the block has to reach them while they stand open.
  await expect.poll(() => theirs.getByText('Hikers').count()).toBe(0)
  await expect.poll(() => others.getByText('Spam and eggs').count()).toBe(0)
  // A function, since the same request is made twice: during the block, where the error is looked
  // at, and after it, where `good` unwraps the answer.
  const back = () => bob.db.rpc('subscribe_channel', { p_handle: handle })
  expect((await back()).error).toMatchObject({
    message: 'banned_here',
    details: expect.stringContaining('Too loud'),
  })
  // The block was for 1 hour, which is 60 minutes; 61 minutes puts the server's clock one minute
  // past its end.
  await server.advance(61 * 60_000)
  expect(await good(back())).toBe(id)
})

test('what somebody may do comes and goes with their rights, on every screen that is open', async () => {
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  const group = await good(ann.db.rpc('create_group', { p_title: 'Divers', p_member_ids: [bob.id] }))
  const channel = await place('Reefs')
  const words = { conversation_id: group.id, sender_id: ann.id, body: 'Bring fins' }
  const { id: p_message } = await good(ann.db.from('messages').insert(words).select('id').single())
  await good(ann.db.rpc('pin_message', { p_message }))
  // The arguments that the calls on either place have in common; `demote` and `promote` spread
  // them and add the role or the rights.
  const places = [group.id, channel.id].map(p_conversation => ({ p_conversation, p_user: bob.id }))
  const demote = () =>
    Promise.all(places.map(his => good(ann.db.rpc('set_member_role', { ...his, p_role: 'member' }))))
  // Role before rights, one after the other: rights can't be saved for somebody who isn't an
  // admin, as a later test shows.
  async function promote() {
    for (const his of places) {
      await good(ann.db.rpc('set_member_role', { ...his, p_role: 'admin' }))
      await good(ann.db.rpc('set_member_rights', { ...his, p_rights: ['post', 'pin', 'invite', 'info'] }))
    }
  }
  await promote()

  const [chat, about, list] = await Promise.all([
    open(bob, `/chat/${group.id}`),
    open(bob, `/about/${group.id}`),
    open(bob, `/chats?chat=${channel.id}`),
  ])
  // One offer for each of the four rights given above, spread over three screens: pin, invite,
  // info, and post, which shows as a draft in the list.
  const offered = [
    chat.getByRole('button', { name: 'Unpin' }),
    about.getByText('Invite link'),
    about.getByText('Add a description'),
    list.getByText('Draft:'),
  ]
  // Counts become booleans, so a thing drawn twice is still simply there: counts of 2, 1, 1 and 0
  // give true, true, true, false.
  const shown = async () => (await Promise.all(offered.map(each => each.count()))).map(Boolean)
  // The draft shows in the list once the chat beside it is closed, so something has to be typed
  // and left there first.
  await list.getByRole('main').getByPlaceholder('Message').fill('Half a post')
  await list.getByRole('button', { name: 'Close chat' }).click()
  await expect.poll(shown).toEqual([true, true, true, true])
  await demote()
  await expect.poll(shown).toEqual([false, false, false, false])
  await promote()
  // The draft is back too, without being typed again: losing the right hides it but doesn't erase
  // it.
  await expect.poll(shown).toEqual([true, true, true, true])
})

test('the blocked are listed, or why they can’t be, and let back in', async () => {
  const { id } = await place('Walkers')
  await ann.db.rpc('ban_member', { p_conversation: id, p_user: bob.id, p_reason: 'Rude' })
  const page = await open(ann, '/chats')
  // A route needs a page, so the page starts on another path, and the list of the blocked fails on
  // its very first load.
  await page.route('**/rpc/list_bans', route => route.abort())
  await page.goto(`${server.url}/bans/${id}`)
  const again = button(page, 'Try again')
  await again.waitFor()
  // A list that couldn't be loaded must not pass for an empty one.
  expect(await page.getByText('Nobody is blocked').count()).toBe(0)
  await page.unroute('**/rpc/list_bans')
  await again.click()
  await page.getByText('@bobby · forever · Rude').click()
  await button(page, 'Unblock').click()
  await page.getByText('Nobody is blocked').waitFor()
  expect(await good(ann.db.rpc('list_bans', { p_conversation: id }))).toEqual([])
})

test('a line that is cut between the two steps of an appointment leaves an admin without rights', async () => {
  const { id } = await place('News')
  const page = await open(ann, `/members/${id}?filter=admins`)
  await button(page, 'Add admin').click()
  // Cuts the second step alone. The request that sets the role isn't matched and goes through.
  await page.route('**/rpc/set_member_rights', route => route.abort())
  await button(page, /Bob Ray/).click()
  await button(page, 'Make admin').click()
  await page.getByRole('dialog').waitFor()
  const role = async () => {
    const rows = await good(ann.db.rpc('list_members', { p_conversation: id }))
    return rows.find((row: { id: string }) => row.id === bob.id)
  }
  // The server's own view between the two steps: the role is stored, the rights are an empty list.
  expect(await role()).toMatchObject({ role: 'admin', rights: [] })
  await page.keyboard.press('Escape')
  await page.unroute('**/rpc/set_member_rights')
  // What was chosen still stands there, and the way back leads to the admins.
  await button(page, 'Save').click()
  await page.getByRole('heading', { name: 'Administrators' }).waitFor()
  // `toEqual` compares the order as well, so the rights must come back in just this sequence.
  expect((await role()).rights).toEqual(['post', 'edit', 'delete', 'invite', 'members', 'info', 'pin'])
  await page.getByText('Admin · 6/7').waitFor()
})

test('who is no longer an admin is named where their rights can’t be saved, and can be appointed anew', async () => {
  const { id } = await place('Hikes')
  const setRole = (p_role: string) =>
    good(ann.db.rpc('set_member_role', { p_conversation: id, p_user: bob.id, p_role }))
  await setRole('admin')
  const page = await open(ann, `/rights/${id}?user=${bob.id}`)
  // Bob is demoted after Save has sent its request and before the server gets it. That is the
  // race, made certain.
  await page.route('**/rpc/set_member_rights', async route => {
    await setRole('member')
    await route.continue()
  })
  await button(page, 'Save').click()
  await page.getByRole('dialog').getByText('Bob Ray is no longer an admin').waitFor()
  await page.keyboard.press('Escape')
  await button(page, 'Make admin').waitFor()
})

test('whoever leaves while something is saved stays where they went', async () => {
  const { id } = await place('Late news')
  const page = await open(ann, `/members/${id}?filter=admins`)
  await button(page, 'Add admin').click()
  await button(page, /Bob Ray/).click()
  // The executor of a promise runs at once, so `answer` is the real resolver from here on. The
  // empty function is there for the type checker.
  let answer = () => {}
  const late = new Promise<void>(done => {
    answer = done
  })
  await page.route('**/rpc/set_member_rights', async route => {
    await late
    await route.continue()
  })
  // Set up before the click, or a quick request could be gone before anybody waits for it. Going
  // back makes sense only once the saving is under way.
  const sent = page.waitForRequest('**/rpc/set_member_rights')
  await button(page, 'Make admin').click()
  await sent
  await page.goBack()
  const admins = page.getByRole('heading', { name: 'Administrators' })
  await admins.waitFor()
  const answered = page.waitForResponse('**/rpc/set_member_rights')
  answer()
  await answered
  // A jump that shouldn't happen can't be waited for, so a wrong one gets half a second to show
  // itself.
  await page.waitForTimeout(500)
  expect(new URL(page.url()).pathname).toBe(`/members/${id}`)
})

test('settings wait for the server, and what is typed meanwhile stays', async () => {
  const { id } = await place('Slow news')
  const page = await open(ann, `/manage/${id}`)
  const comments = page.getByRole('switch', { name: 'Comments' })
  const name = page.getByRole('textbox', { name: 'Name' })
  await name.fill('Quick news')
  const sent: string[] = []
  let answer = () => {}
  // Holds the first PATCH until `answer` is called. Each call makes a new gate and points the
  // shared `answer` at it, so `answer` frees the latest one.
  const delay = async () => {
    let late = new Promise<void>(done => {
      answer = done
    })
    await page.route('**/rest/v1/conversations?*', async route => {
      // Reading the conversations uses the same address and must not be held up.
      if (route.request().method() !== 'PATCH') return route.continue()
      sent.push(route.request().postData()!)
      await late
      // From now on the gate stands open: a second PATCH through this route would be recorded in
      // `sent` but not held.
      late = Promise.resolve()
      await route.continue()
    })
  }
  await delay()
  await comments.click()
  await expect.poll(() => comments.getAttribute('aria-checked')).toBe('false')
  // Again, which does nothing before there is an answer.
  await comments.click({ force: true })
  // The caret goes to the end and keys are pressed one by one, because `fill` would replace the
  // whole text instead of adding to it.
  await name.press('End')
  await name.pressSequentially(' today')
  // Ann has lost the right before the answer comes.
  const may = (rights: string) =>
    server.own(query =>
      query(`update conversation_members set ${rights} where conversation_id = $1 and user_id = $2`, [
        id,
        ann.id,
      ]),
    )
  // Written straight to the table while the PATCH is still held, so the server judges the request
  // by rights that Ann no longer has.
  await may("role = 'admin', rights = '{}'")
  answer()
  await page.getByText('Only an administrator can do that').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => comments.getAttribute('aria-checked')).toBe('true')
  // One body for two clicks: the second sent nothing, and the unsaved name didn't travel along
  // with the switch.
  expect(sent).toEqual(['{"comments_off":true}'])
  expect(await name.inputValue()).toBe('Quick news today')

  await may("role = 'owner', rights = null")
  await page.unroute('**/rest/v1/conversations?*')
  await delay()
  await name.press('Enter')
  await expect.poll(() => sent.length).toBe(2)
  await name.pressSequentially('!')
  answer()
  const stored = async () => (await good(ann.db.from('conversations').select('title').eq('id', id)))[0]!.title
  await expect.poll(stored).toBe('Quick news today')
  // The server has the name without the exclamation mark and the field has it with one, so there
  // is still something to save.
  await expect.poll(() => button(page, 'Save').isEnabled()).toBe(true)
  expect(await name.inputValue()).toBe('Quick news today!')
})

test('a channel shows in the feed as the server answered, also when it can’t be asked again', async () => {
  const { id } = await place('Fed news')
  const page = await open(ann, '/chats')
  const state = (in_feed: boolean) => ({ json: { status: 'approved', in_feed, checklist: {} } })
  await page.route('**/rpc/channel_feed_state', route => route.fulfill(state(false)))
  await page.goto(`${server.url}/manage/${id}`)
  const shown = page.getByRole('switch', { name: 'Show in Browse' })
  await expect.poll(() => shown.getAttribute('aria-checked')).toBe('false')
  // The newest route for a pattern is asked first, so this one wins over the answer given above.
  // The `true` at the end can then come only from the reply to `request_channel_feed`.
  await page.route('**/rpc/channel_feed_state', route => route.abort())
  await page.route('**/rpc/request_channel_feed', route => route.fulfill(state(true)))
  await shown.click()
  await page.getByText('Posts from this channel appear in Browse again').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => shown.isEnabled()).toBe(true)
  expect(await shown.getAttribute('aria-checked')).toBe('true')
})

test('five thousand subscribers are a short page, and the last is found without a request', async () => {
  const { id } = await place('Crowd')
  // Goes straight into the tables, as five thousand sign-ups would take too long. Six characters
  // of the channel's id stand in the names, such as r_1a2b3c_5000, to keep them apart from those
  // of other channels.
  await server.own(query =>
    query(
      `with crowd as (
        insert into app.people (velmo_id, display_name)
        select 'r_' || left($1::uuid::text, 6) || '_' || n, 'Reader ' || n from generate_series(1, 5000) n returning id)
      insert into conversation_members (conversation_id, user_id) select $1, id from crowd`,
      [id],
    ),
  )
  const page = await open(ann, `/members/${id}`)
  await button(page, /Ann Lee/)
    .or(page.getByText('Ann Lee'))
    .first()
    .waitFor()
  // Fewer than a hundred handles in the document for over five thousand members: the list draws
  // just a part of its rows.
  expect(await page.getByText(/^@/).count()).toBeLessThan(100)

  // After a change the list stays where it was.
  await page.mouse.move(590, 500)
  await page.mouse.wheel(0, 90_000)
  // What a row says together with its rounded distance from the top, so that a shift of a single
  // row shows up in a comparison.
  const places = () =>
    page.evaluate(() => {
      const rows = [...document.querySelectorAll('[data-long] [role=button], [data-long] button')]
      return rows.map(row => [row.textContent, Math.round(row.getBoundingClientRect().top)] as const)
    })
  // Rows close to the upper and lower edges are left out, as they may be drawn or half hidden.
  const seen = async () => (await places()).filter(([, top]) => top > 150 && top < 700)
  await expect.poll(async () => (await seen()).length).toBeGreaterThan(6)
  await page.waitForTimeout(500)
  const before = await seen()
  // The lowest row in view is removed, so those above it have no reason to move. Its text runs
  // name and handle together; cutting at the @ turns "Reader 42@r_1a2b3c_42" into "Reader 42".
  const [gone] = before.at(-1)!
  await page.getByText(gone!.slice(0, gone!.indexOf('@')), { exact: true }).click()
  await choose(page, 'Remove')
  await page.getByRole('dialog').getByText('Remove', { exact: true }).last().click()
  await expect.poll(async () => (await places()).some(([text]) => text === gone)).toBe(false)
  // With 8 rows seen before, the first 7 must have the same text at the same height.
  expect((await seen()).slice(0, before.length - 1)).toEqual(before.slice(0, -1))

  // Starts after the list has loaded, so it holds what the search itself causes.
  const asked: string[] = []
  page.on('request', request => asked.push(request.url()))
  await page.getByRole('textbox').fill('reader 5000')
  await page.getByText('Reader 5000', { exact: true }).waitFor()
  expect(await page.getByText(/^@/).count()).toBe(1)
  expect(asked.filter(url => /list_members|search|profiles/.test(new URL(url).pathname))).toEqual([])
})

test('a channel that becomes private can’t be found, and a taken address changes nothing', async () => {
  const { id, handle } = await place('Secrets')
  const other = await place('Other')
  const page = await open(ann, `/channel-type/${id}`)
  await page.getByRole('radio', { name: 'Private' }).click()
  await button(page, 'Save').click()
  await button(page, 'Make private').click()
  await page.getByText('The channel is out of search').waitFor()
  await page.keyboard.press('Escape')
  // Cat looks for it both ways, by the address it used to have and by its title.
  expect(await good(cat.db.rpc('find_channel', { p_handle: handle }))).toEqual([])
  expect(await good(cat.db.rpc('search_channels', { p_query: 'secrets' }))).toEqual([])

  await page.getByRole('radio', { name: 'Public' }).click()
  // Capitals and a leading @ must not make a taken address look like a free one.
  await page.getByRole('textbox').fill(`@${other.handle.toUpperCase()}`)
  await page.keyboard.press('Enter')
  await page.getByText('That address is already taken').waitFor()
  const stored = await good(ann.db.from('conversations').select('is_public, handle').eq('id', id).single())
  // The refused address leaves the other half undone as well: the channel stays private and has no
  // handle.
  expect(stored).toEqual({ is_public: false, handle: null })
})

test('the demo’s family keeps its owner', async () => {
  // Opened without the test server or a person; the conversation is named by a fixed id in the
  // path.
  const page = await openApp({ path: '/members/c-family' })
  await page.getByText(/· (you|вы)/i).waitFor()
  expect(await page.locator('main [role=button], main button').filter({ hasText: '@' }).count()).toBe(1)
})
