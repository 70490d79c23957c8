/*
 * Follows a group's topics through the pages of two people, Ann who manages them and Bob who
 * writes, and checks that nothing begun gets lost when topics are renamed, closed, deleted, or
 * turned on and off. The first three tests share the pages and the group 'Hikers' and build on
 * each other: each needs the topics and the screen that the one before has left. The later ones
 * make a group of their own with `newGroup`. Many changes go straight to the database, so that
 * they reach an open page from outside.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { closeMicrophones, hearing } from './support/microphone'
import { openOnline, sessionOf } from './support/online'
import { reachIntoChat, writingIn } from './support/open-chat'
import { coloured, dropFiles } from './support/pictures'

let server: TestServer
let ann: Somebody
let bob: Somebody
let pages: [Page, Page]
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  // Comes before the group is made, as Ann puts Bob into it without asking him.
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Hikers', p_member_ids: [bob.id] }))
  await good(ann.db.rpc('create_topic', { p_conversation: id, p_title: 'Rules' }))
  // Ann's page is first in the pair and has the usual width; Bob's is as narrow as a phone.
  pages = await Promise.all([
    openOnline(server, ann, { path: `/chat/${id}` }),
    openOnline(server, bob, { path: `/chat/${id}`, width: 420, height: 800 }),
  ])
})
afterAll(async () => {
  await closeMicrophones()
  await closeApp()
  await server.close()
})

/**
 * A name given as a string also matches as part of a longer one, so a row is found whatever else
 * its label says.
 */
const row = (page: Page, name: string | RegExp) => page.getByRole('main').getByRole('button', { name })
async function choose(page: Page, topic: string, item: string) {
  await row(page, topic).click({ button: 'right' })
  await page.getByRole('menuitem', { name: item }).click()
}
/**
 * Takes the first topic there is, without asking for its group. That is enough in the first test,
 * where 'Rules' is the only one made so far.
 */
async function rename(p_title: string) {
  const [topic] = await good(ann.db.from('conversation_topics').select('id'))
  const { error } = await ann.db.rpc('rename_topic', { p_topic: topic!.id, p_title })
  expect(error).toBe(null)
}

test('what one types into the sheet stays when the topic gets another name meanwhile', async () => {
  const [mine] = pages
  await choose(mine, 'Rules', 'Rename')
  const field = mine.getByPlaceholder('For example: Work')
  await rename('Manners')
  // As long as nobody has typed, the field follows the new name.
  await expect.poll(() => field.inputValue()).toBe('Manners')
  await field.fill('House rules')
  await rename('Customs')
  // Bob's page shows that the new name has gone out. The second after it gives Ann's page time to
  // overwrite the field, if it were to.
  await row(pages[1], 'Customs').waitFor()
  await mine.waitForTimeout(1000)
  expect(await field.inputValue()).toBe('House rules')
  await mine.keyboard.press('Enter')
  await row(pages[1], 'House rules').waitFor()
})

test('what one writes in a topic that is closed just then goes on in the general one', async () => {
  const [mine, theirs] = pages
  await row(theirs, 'House rules').click()
  // Never sent, so it exists only as a draft when Ann closes the topic.
  await writingIn(theirs).fill('Half a thought')
  await choose(mine, 'House rules', 'Only admins can post')
  await theirs.getByText('Only admins can post in this topic').waitFor()
  expect(await writingIn(theirs).count()).toBe(0)
  await theirs.goBack()
  await row(theirs, 'General').click()
  await expect.poll(() => writingIn(theirs).inputValue()).toBe('Half a thought')
  // Empties the general topic's draft, since the next test expects to find nothing but 'Half a
  // boat' there.
  await writingIn(theirs).fill('')
  await theirs.goBack()
})

test('a topic appears for the others, and whoever is in it when it is deleted stands in the list', async () => {
  const [mine, theirs] = pages
  await row(mine, 'New topic').click()
  await mine.keyboard.type('Boats')
  await mine.keyboard.press('Enter')
  await row(theirs, 'Boats').click()
  await writingIn(theirs).waitFor()
  await expect.poll(() => writingIn(mine).evaluate(input => input === document.activeElement)).toBe(true)
  await writingIn(theirs).fill('Half a boat')

  // The last click confirms: the menu item and the button of the dialog have the same name.
  const remove = async () => {
    await mine.getByRole('button', { name: 'More' }).click()
    await mine.getByRole('menuitem', { name: 'Delete topic' }).click()
    await mine.getByRole('button', { name: 'Delete topic' }).click()
  }
  // Refuses in Ann's page alone, without asking the server, so the topic is still there and can be
  // deleted in earnest afterwards.
  await mine.route('**/rpc/delete_topic', route =>
    route.fulfill({ status: 400, json: { message: 'not_admin' } }),
  )
  await remove()
  await mine.getByText('Could not change the topic').waitFor()
  await mine.keyboard.press('Escape')
  expect(await writingIn(mine).count()).toBe(1)

  await mine.unroute('**/rpc/delete_topic')
  await remove()
  await theirs.getByText('This topic was deleted.').waitFor()
  await theirs.keyboard.press('Escape')
  for (const page of pages) {
    await row(page, 'New topic').waitFor()
    expect(await row(page, 'Boats').count()).toBe(0)
  }
  await row(theirs, 'General').click()
  await expect.poll(() => writingIn(theirs).inputValue()).toBe('Half a boat')
  // Only the one who was surprised by it is told; Ann deleted the topic herself.
  expect(await mine.getByText('This topic was deleted.').count()).toBe(0)
})

/** A group of both, in which Bob has written something; the first topic turns its topics on. */
async function newGroup(p_title: string) {
  const { id } = await good(ann.db.rpc('create_group', { p_title, p_member_ids: [bob.id] }))
  // Written by Bob himself, as it is his own message that he edits later.
  await good(
    bob.db.from('messages').insert({ conversation_id: id, sender_id: bob.id, body: 'Old words' }).select(),
  )
  // Gives back the new topic's id, which some tests put into the address.
  return { id, addTopic: () => good(ann.db.rpc('create_topic', { p_conversation: id, p_title: 'Soups' })) }
}

test('whatever was begun in a group goes along when it gets topics, and when it loses them', async () => {
  const { id, addTopic } = await newGroup('Cooks')
  const page = await openOnline(server, bob, { path: `/chat/${id}` })
  const main = page.getByRole('main')
  await writingIn(page).waitFor()
  // Fails a single time, which leaves one message standing as not sent; later ones go through.
  server.fail({ on: 'POST .*/messages', times: 1, answer: { status: 400, json: { message: 'no' } } })
  await writingIn(page).fill('Not there')
  await page.keyboard.press('Enter')
  await main.getByText('not sent').last().waitFor()
  await dropFiles(page, await coloured(page, 2))
  await page.getByPlaceholder('Caption…').press('Escape')
  // Typed before editing begins, this is the draft that has to come back once editing is
  // cancelled.
  await writingIn(page).fill('Half a recipe')
  await reachIntoChat(page)
  await page.evaluate(() => {
    const { messages } = window.openChat.now().session
    window.openChat.set({ editing: messages.find(({ body }) => body === 'Old words')! })
  })
  await writingIn(page).fill('New words')

  // The order matters: while a message is edited, the field holds 'New words', and only Cancel
  // brings out 'Half a recipe' beneath. It also ends the editing, which is why that is begun anew
  // before the second round.
  const allIsHere = async () => {
    // The screen that one was sent away from takes a moment to go.
    await expect.poll(() => writingIn(page).count()).toBe(1)
    await expect.poll(() => page.getByText('Editing message').count()).toBe(1)
    await expect.poll(() => writingIn(page).inputValue()).toBe('New words')
    await main.getByText('not sent').last().waitFor()
    await main.getByRole('button', { name: 'Cancel' }).click()
    await expect.poll(() => writingIn(page).inputValue()).toBe('Half a recipe')
    await main.getByText(/2 photos/).waitFor()
  }
  await addTopic()
  await row(page, 'Soups').waitFor()
  await row(page, 'General').click()
  await allIsHere()

  await reachIntoChat(page)
  await page.evaluate(() => {
    const { messages } = window.openChat.now().session
    window.openChat.set({ editing: messages.find(({ body }) => body === 'Old words')! })
  })
  await writingIn(page).fill('New words')
  await good(ann.db.rpc('set_topics', { p_conversation: id, p_on: false }))
  // Has the page ask for the group's new state at once, so the test doesn't depend on when the
  // news would arrive.
  await page.evaluate(() => window.openChat.now().session.refreshConversation())
  await main.getByText('2 members').waitFor()
  await allIsHere()
})

test('words and photos in a topic that goes while the chat is closed wait where one finds them', async () => {
  const { id, addTopic } = await newGroup('Bakers')
  const page = await openOnline(server, bob, { path: `/chat/${id}` })
  const main = page.getByRole('main')
  // Opens the topic by its address, with a full load, so nothing from an earlier screen is left in
  // memory.
  const begin = async (words: string) => {
    const topic = await addTopic()
    await page.goto(`${server.url}/chat/${id}?topic=${topic}`)
    await writingIn(page).fill(words)
    return topic
  }
  const topic = await begin('Half a loaf')
  await dropFiles(page, await coloured(page, 2))
  await page.getByPlaceholder('Caption…').press('Escape')
  await main.getByText(/2 photos/).waitFor()
  // The next line loads another page, and what hasn't been stored by then would be gone.
  await page.waitForTimeout(700)
  await page.goto(`${server.url}/settings`)
  // Bob's chat is closed at this moment, so he learns of it only when he comes back.
  await good(ann.db.rpc('delete_topic', { p_topic: topic }))
  await page.goto(`${server.url}/chat/${id}`)
  await row(page, 'General').click()
  await expect.poll(() => writingIn(page).inputValue()).toBe('Half a loaf')
  await main.getByText(/2 photos/).waitFor()

  // Now two drafts exist, 'Half a loaf' in the general topic and this one in a new topic. When the
  // topics are turned off they have one field to share, so both must be in it, in either order.
  await begin('Half a bun')
  await page.goto(`${server.url}/settings`)
  await good(ann.db.rpc('set_topics', { p_conversation: id, p_on: false }))
  await page.goto(`${server.url}/chat/${id}`)
  await expect
    .poll(() => writingIn(page).inputValue())
    .toMatch(/^(Half a loaf\nHalf a bun|Half a bun\nHalf a loaf)$/)
  await main.getByText(/2 photos/).waitFor()
})

test('an answer to a message that was found goes to its topic, whatever one answers with', async () => {
  const { id, addTopic } = await newGroup('Readers')
  const topic = await addTopic()
  const question = { conversation_id: id, topic_id: topic, body: 'Which book?' }
  const [asked] = await good(ann.db.from('messages').insert(question).select())
  const theirs = await openOnline(server, ann, { path: `/chat/${id}?topic=${topic}` })
  const page = await openOnline(server, bob, { path: `/chat/${id}?focus=${asked!.id}` })
  // The address names the message but not its topic, so the answer has to get the topic from the
  // message itself. Loading anew each time keeps one answer from helping the next.
  const answer = async () => {
    await page.goto(`${server.url}/chat/${id}?focus=${asked!.id}`)
    await page.getByRole('main').getByText('Which book?').first().click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Reply' }).click()
  }
  await answer()
  await writingIn(page).fill('The red one')
  await page.keyboard.press('Enter')
  await theirs.getByRole('article').getByText('The red one').waitFor()

  await answer()
  await dropFiles(page, await coloured(page, 1))
  await page.getByPlaceholder('Caption…').fill('This one')
  await page.keyboard.press('Enter')
  await theirs.getByText('This one').waitFor()

  await answer()
  await reachIntoChat(page)
  // The third way to answer goes through the session, with the id of the message that Reply has
  // just chosen.
  await page.evaluate(() => {
    const { session, reply } = window.openChat.now()
    return session.sendSticker('dragons/hello', reply!.id)
  })
  await expect
    .poll(
      async () => (await good(ann.db.from('messages').select('topic_id').eq('reply_to', asked!.id))).length,
    )
    .toBe(3)
  // The rows come in no set order, which doesn't matter, as all three must have the same topic.
  const sent = await good(ann.db.from('messages').select('topic_id').eq('reply_to', asked!.id))
  expect(sent.map(({ topic_id }) => topic_id)).toEqual([topic, topic, topic])
})

test('a group gets its topics once the voice that somebody records there is sent', async () => {
  const { id, addTopic } = await newGroup('Singers')
  const context = await (await hearing([[440, 10]])).newContext({ viewport: { width: 1180, height: 820 } })
  await context.grantPermissions(['microphone'])
  // This context comes from a browser with a microphone of its own, so the session is put into its
  // storage by a script that runs before the page's own. `sessionOf` is taken to give a single
  // entry.
  const [[key, session]] = Object.entries(sessionOf(bob)) as [[string, string]]
  await context.addInitScript(entry => localStorage.setItem(...entry), [key, session] as const)
  const page = await openOnline(server, bob, { context, path: `/chat/${id}` })
  await page.getByRole('main').getByRole('button', { name: 'Voice message' }).click()
  await page.getByRole('timer', { name: 'Recording' }).waitFor()
  await addTopic()
  // Makes the recording longer than three seconds and gives the topic list time to appear too
  // early.
  await page.waitForTimeout(3000)
  expect(await row(page, 'Soups').count()).toBe(0)
  await page.getByRole('main').getByRole('button', { name: 'Send' }).click()
  await row(page, 'General').click()
  // The second message after 'Old words' is the voice.
  await page.locator('article').nth(1).waitFor()
  const sent = await good(bob.db.from('message_attachments').select('duration_ms').gt('duration_ms', 0))
  // One recording, and longer than the wait: the new topics have neither cut it short nor split
  // it.
  expect(sent.map(({ duration_ms }) => duration_ms > 3000)).toEqual([true])
})
