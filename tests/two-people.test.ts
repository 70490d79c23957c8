/*
 * Opens the same chats for two or three people, each in a page of their own, and checks that what
 * one does reaches the others without a reload. What a test is about mostly goes through the page,
 * while its setting is made in the database or through window.openChat. The server, the accounts
 * and the chat between Ann and Bob last for the whole run, so messages pile up there and the order
 * counts: the test about quotes answers the "Hello there" of the first one.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, closePages } from './support/app'
import { openOnline } from './support/online'
import { reachIntoChat, writingIn } from './support/open-chat'

let server: TestServer
let ann: Somebody
let bob: Somebody
let cat: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, cat] = await Promise.all([
    server.join('annie', 'Ann Lee'),
    server.join('bobby', 'Bob Ray'),
    server.join('cathy', 'Cat Low'),
  ])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const bubble = (page: Page, text: string) => page.locator('article').filter({ hasText: text })
/**
 * Looks once and does not wait. Whoever expects a tick therefore polls this, and whoever expects
 * none first makes sure that the message has arrived.
 */
const isRead = async (page: Page, text: string) =>
  (await bubble(page, text).locator('[class*=_read_]').count()) > 0

/**
 * Types after whatever the field holds already, which is how a message is edited below. It returns
 * once Enter is pressed, not once the message is sent.
 */
async function write(page: Page, text: string) {
  await writingIn(page).click()
  await page.keyboard.type(text, { delay: 20 })
  await page.keyboard.press('Enter')
}

/** Another try of the same test finds its last words read already. */
const anew = (words: string) => `${words} ${Date.now()}`

/** Whoever has the chat open reads along, so each test begins without them. */
afterEach(closePages)

const open = (person: Somebody, path = `/chat/${chat}`) => openOnline(server, person, { path })

test('each sees at once what the other does', async () => {
  const p_question = 'Which way?'
  const poll = { p_conversation: chat, p_question, p_options: ['Lake', 'Ridge'], p_correct: null }
  await good(bob.db.rpc('create_poll', { ...poll, p_anonymous: false, p_multiple: false }))
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await Promise.all([mine, theirs].map(page => page.getByText('Lake').waitFor()))
  // Has to come before the steps below that use window.openChat in a page.
  await Promise.all([mine, theirs].map(reachIntoChat))

  await writingIn(mine).click()
  await mine.keyboard.type('Hello there', { delay: 20 })
  // Enter has not been pressed yet, so the keystrokes alone must have told Bob. Once the message
  // is there, the note has to go.
  await theirs.getByText('Ann is typing').waitFor()
  await mine.keyboard.press('Enter')
  await bubble(theirs, 'Hello there').waitFor()
  await expect.poll(() => theirs.getByText('Ann is typing').count()).toBe(0)

  await bubble(theirs, 'Hello there').getByText('Hello there').dblclick()
  await bubble(mine, 'Hello there').getByText('👍').waitFor()
  await mine.getByText('Ridge').click()
  await theirs.getByText('1 vote').waitFor()

  // Answers a part of the message, as if "there" had been selected in "Hello there".
  await theirs.evaluate(() => {
    const reply = window.openChat.now().session.messages.at(-1)!
    window.openChat.set({ reply, quote: { id: reply.id, text: 'there' } })
  })
  await write(theirs, 'Where?')
  // With the m flag ^ matches at the start of any line, so the quote has to stand on a line of its
  // own. The whole "Hello there" would not match.
  await expect.poll(() => bubble(mine, 'Where?').innerText()).toMatch(/^there/m)
  // Editing puts the old text into the field, and write adds to it: "Where?" and " Here?" become
  // "Where? Here?".
  await theirs.evaluate(() =>
    window.openChat.set({ editing: window.openChat.now().session.messages.at(-1)! }),
  )
  await write(theirs, ' Here?')
  await mine.getByText('Where? Here?').waitFor()
  await theirs.evaluate(() => {
    const { messages, remove } = window.openChat.now().session
    return remove(messages.at(-1)!.id)
  })
  // The edited text still contains "Where?", so a count of zero means that the message itself is
  // gone.
  await expect.poll(() => bubble(mine, 'Where?').count()).toBe(0)
})

test('what is being answered reads as its author has edited it meanwhile', async () => {
  const [before, after] = [anew('Who brings tea'), anew('Who brings coffee')]
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await write(mine, before)
  await bubble(theirs, before).waitFor()
  await reachIntoChat(theirs)
  await theirs.evaluate(() => window.openChat.set({ reply: window.openChat.now().session.messages.at(-1)! }))
  // Once as the message and once above the field, as what is being answered. Both have to change
  // with the edit.
  await expect.poll(() => theirs.getByText(before).count()).toBe(2)
  // The body is enough to find the message, as the time in it sets it apart from those of earlier
  // tries.
  const [message] = await good(ann.db.from('messages').select('id').eq('body', before))
  await good(ann.db.rpc('edit_message', { p_message: message!.id, p_body: after }))
  await expect.poll(() => theirs.getByText(after).count()).toBe(2)
})

test('the ticks turn when the other one has the chat in front', async () => {
  const words = anew('Still there')
  const mine = await open(ann)
  // Bob stays in the list, where he gets the message without having its chat in front.
  const theirs = await open(bob, '/chats')
  await theirs.getByText('Ann Lee').first().waitFor()
  await write(mine, words)
  // Without this wait, the missing tick could just mean that the message has not reached Bob yet.
  await theirs.getByText(words).first().waitFor()
  expect(await isRead(mine, words)).toBe(false)
  await theirs.getByText(words).first().click()
  await expect.poll(() => isRead(mine, words)).toBe(true)
})

test('what arrives behind a profile beside the list is read once Back has closed that', async () => {
  const words = anew('Behind the profile')
  const [mine, theirs] = await Promise.all([open(ann), open(bob, '/chats')])
  // The open chat has a button that begins with Ann's name too, so the row is looked for in the
  // list and the other one in the main part.
  const row = theirs.getByRole('region', { name: 'Chats' }).getByRole('button', { name: /^Ann Lee/ })
  await write(mine, 'Who am I?')
  await row.click()
  await theirs
    .getByRole('main')
    .getByRole('button', { name: /^Ann Lee/ })
    .first()
    .click()
  await theirs.getByRole('heading', { name: 'Profile' }).waitFor()
  await write(mine, words)
  // The row ends with the last words and the number of unread messages. That is 1 and not 2, since
  // opening the chat has read "Who am I?". The words end in digits themselves, so the space before
  // the 1 has to be matched too.
  await expect.poll(() => row.innerText()).toMatch(new RegExp(`${words}\\s+1$`))
  expect(await isRead(mine, words)).toBe(false)
  await theirs.goBack()
  await expect.poll(() => isRead(mine, words)).toBe(true)
  expect(await row.innerText()).toMatch(new RegExp(`${words}$`))
})

test('a chat that is marked as unread while it stands open closes and keeps its mark', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob, `/chats?chat=${chat}`)])
  // These words may not end in a digit, as those from anew do: counts would take it for the number
  // of unread messages.
  await write(mine, 'Look at this later')
  await bubble(theirs, 'Look at this later').waitFor()
  const row = theirs.getByRole('region', { name: 'Chats' }).getByRole('button', { name: /^Ann Lee/ })
  // The number at the end of the row, undefined if there is none, and the label of the tab, which
  // carries the sum.
  const counts = async () => [
    (await row.innerText()).match(/\d+$/)?.[0],
    await theirs.getByRole('tab', { name: /^Chats/ }).getAttribute('aria-label'),
  ]
  await row.click({ button: 'right' })
  await theirs.getByRole('button', { name: 'Mark as unread' }).click()
  await expect.poll(counts).toEqual(['1', 'Chats 1'])
  // A chat that went on reading behind the list would clear the mark again, so it has to hold for
  // a while.
  await theirs.waitForTimeout(4000)
  expect(await counts()).toEqual(['1', 'Chats 1'])
  expect(await bubble(theirs, 'Look at this later').count()).toBe(0)
  await row.click()
  await expect.poll(counts).toEqual([undefined, 'Chats'])
})

test('a backend without quotes gets replies all the same, and is asked for quotes only once', async () => {
  // Hidden before either page opens, so both meet a backend that does not know the column. It
  // stays hidden until heal is called at the end.
  const heal = server.hide('reply_quote of messages')
  const [mine, theirs] = [await open(ann), await open(bob)]
  await bubble(mine, 'Hello there').waitFor()
  await reachIntoChat(mine)
  await mine.evaluate(() => {
    const reply = window.openChat.now().session.messages.find(({ body }) => body === 'Hello there')!
    window.openChat.set({ reply, quote: { id: reply.id, text: 'there' } })
  })
  await write(mine, 'Quoted')
  // The quote was just "there". Without quotes the reply falls back to the whole message.
  await expect.poll(() => bubble(theirs, 'Quoted').innerText()).toContain('Hello there')

  const refused: string[] = []
  // Listens only from here on, as the first refusal is how the page learns that there are no
  // quotes. Opening the chat again may not ask for them a second time.
  mine.on('response', answer => {
    if (answer.status() >= 400) refused.push(answer.url())
  })
  await mine.getByRole('button', { name: 'Back' }).click()
  await mine.getByText('Bob Ray').first().click()
  await bubble(mine, 'Quoted').waitFor()
  // Late answers have to be in before the list of refusals is looked at.
  await mine.waitForLoadState('networkidle')
  expect(refused).toEqual([])
  heal()
})

test('two who write at once are told of in the plural', async () => {
  for (const { db } of [bob, cat]) await db.rpc('set_group_invites', { p_value: 'everyone' })
  const group = { p_title: 'Rowers', p_member_ids: [bob.id, cat.id] }
  const { id } = await good(ann.db.rpc('create_group', group))
  const [mine, ...others] = await Promise.all([ann, bob, cat].map(person => open(person, `/chat/${id}`)))
  // Each takes about three and a half seconds, 23 keys at 150 ms, so the two overlap. Ann's page
  // is looked at after that, so the line has to outlast the last key a little.
  await Promise.all(
    others.map(page => writingIn(page).pressSequentially('Row, row, row your boat', { delay: 150 })),
  )
  await mine!.getByText(/^(Bob, Cat|Cat, Bob) are typing…$/).waitFor()
  await reachIntoChat(others[0]!)
  // Tells the others of a recording without needing a microphone.
  await others[0]!.evaluate(() => window.openChat.now().session.notifyActivity('voice'))
  // Not awaited here, because Ann's page has to be looked at while Cat is still typing. It is
  // awaited at the end, before the pages are closed.
  const typing = writingIn(others[1]!).pressSequentially('Gently down the stream', { delay: 150 })
  await mine!.getByText('Bob is recording a voice message… · Cat is typing…').waitFor()
  await typing
})

test('a group closes for whoever is removed from it, and opens again with them', async () => {
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Lake', p_member_ids: [bob.id] }))
  await good(ann.db.from('messages').insert({ conversation_id: id, body: 'Is it warm?' }).select())
  const theirs = await open(bob, `/chat/${id}`)
  await bubble(theirs, 'Is it warm?').waitFor()
  // Until there is an administration.
  const change = (sql: string) => server.own(query => query(sql, [id, bob.id]))
  // Both statements get the group as $1 and Bob as $2. His page is left alone meanwhile and has to
  // notice each change by itself.
  await change('delete from conversation_members where conversation_id = $1 and user_id = $2')
  await theirs.getByText('Conversation unavailable').waitFor()
  await change('insert into conversation_members (conversation_id, user_id) values ($1, $2)')
  await bubble(theirs, 'Is it warm?').waitFor()
})

test('nobody with an account reads that the chats stay on this device, though it is slow to come', async () => {
  // Profiles are refused until release is called, so for that time the page has a session but does
  // not know whose it is.
  const release = server.fail({ on: 'GET /sb/rest/v1/profiles', answer: { status: 503, json: {} } })
  const page = await open(ann, '/chats')
  // Once the heading is drawn, the missing words about the demo mean something. On an empty page
  // they would be missing as well.
  await page.getByRole('heading', { name: 'Chats' }).waitFor()
  expect(await page.getByText('Demo mode').count()).toBe(0)
  release()
  await page.getByRole('button', { name: 'Ann Lee' }).waitFor()
})

test('an address that names no chat says so', async () => {
  const page = await open(bob, '/chat/typo')
  await page.getByText('Conversation unavailable').waitFor()
})

test('what a closed group refuses says why', async () => {
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Shore', p_member_ids: [bob.id] }))
  const mine = await open(ann, `/chat/${id}`)
  // Once the page knows of it, there is no field to write in.
  await mine.route('**/rest/v1/messages**', async (route, request) => {
    // The group is frozen while the message is on its way: the page has still offered the field,
    // and the server already refuses. A second attempt would insert the same row again, hence the
    // conflict clause.
    if (request.method() === 'POST')
      await server.own(query => query('insert into app.frozen values ($1) on conflict do nothing', [id]))
    await route.continue()
  })
  await write(mine, 'Anybody there?')
  await bubble(mine, 'Anybody there?').getByText('not sent').last().waitFor()
  await mine
    .getByText('Anybody there?')
    .first()
    .click({ button: 'right', position: { x: 20, y: 10 } })
  await mine.getByRole('dialog').getByText('You can’t post here').waitFor()
})

test('nobody is written to or called whose account is gone', async () => {
  const id = await good(bob.db.rpc('open_dm', { p_other: cat.id }))
  const theirs = await open(bob, `/chat/${id}`)
  const call = theirs.getByRole('button', { name: 'Voice call' })
  // Both have to be there first, or their absence below would prove nothing.
  await Promise.all([call.waitFor(), writingIn(theirs).waitFor()])
  // Cat is gone for good after this, so a test that needs her has to come earlier.
  await server.own(query => query('delete from app.people where id = $1', [cat.id]))
  // Nothing reloads the page. It has to find out by itself, and gets up to 45 seconds for that.
  await call.waitFor({ state: 'detached', timeout: 45_000 })
  expect(await theirs.getByText('Account deleted').count()).toBe(2)
  expect(await writingIn(theirs).count()).toBe(0)
})

test('stickers arrive, as messages and as reactions', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await write(theirs, 'Skates or skis?')
  await bubble(mine, 'Skates or skis?').waitFor()

  // Both reactions are looked for after the loop, so the second one may not replace the first.
  for (const [mode, choice] of [
    ['Emoji', '😃'],
    ['Stickers', '👏'],
  ] as const) {
    await bubble(mine, 'Skates or skis?').getByText('Skates or skis?').click({ button: 'right' })
    await mine.getByRole('button', { name: 'More reactions' }).click()
    const picker = mine.getByRole('dialog', { name: 'Reaction' })
    await picker.getByRole('tab', { name: mode, exact: true }).click()
    await picker.getByRole('button', { name: choice }).click()
    // The next round begins with a right click on the message, which an open picker would be in
    // the way of.
    await picker.waitFor({ state: 'hidden' })
  }
  const reactions = bubble(theirs, 'Skates or skis?').getByRole('button')
  await reactions.getByText('😃').waitFor()
  await reactions.locator('img[src*="tumbel-live/applause"]').waitFor()

  await mine.getByRole('button', { name: 'Stickers' }).click()
  await mine.getByRole('tab', { name: 'Stickers' }).click()
  await mine.getByRole('button', { name: '🤗' }).click()
  await theirs.locator('article img[src*="tumbel-live/hug"]').waitFor()
})
