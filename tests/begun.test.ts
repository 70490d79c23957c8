/*
 * Follows words that were begun but not sent: across a deleted chat, a second tab, a reload, a
 * slow start and a sign-out. The address of an open chat is checked along the way. Server and
 * people come from a shared support module, so the tests run on common data and their order
 * matters: the first deletes the chat that was made for all, and the last signs Ann out. Those in
 * between open their own conversation.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { good } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { holdBack, newPerson } from './support/app'
import { openOnline, sessionOf } from './support/online'
import { reachIntoChat, writingIn } from './support/open-chat'

/**
 * Gives back a polling expectation, to which the caller adds the matcher; the field is read again
 * until it fits or time runs out.
 */
const field = (page: Page) => expect.poll(() => writingIn(page).inputValue())

test('what one writes to somebody who deletes the chat goes on in the next one', async () => {
  const page = await openOnline(server, bob, { path: `/chat/${chat}` })
  await writingIn(page).fill('Half a sentence')
  await good(ann.db.rpc('delete_conversation', { p_conversation: chat }))
  await page.getByText('Conversation unavailable').waitFor()
  // Another conversation with the same person. The draft has to follow the person, as the old id
  // is gone.
  const next = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  await page.goto(`${server.url}/chat/${next}`)
  await field(page).toBe('Half a sentence')
  // After a reload the words can come only from storage, not from the memory of the page.
  await page.reload()
  await field(page).toBe('Half a sentence')
  await writingIn(page).fill('')
  // Gives the emptied field time to be stored before the page is thrown away.
  await page.waitForTimeout(700)
  await page.reload()
  await writingIn(page).waitFor()
  // The field is empty at first in any case, so an old draft gets half a second to turn up.
  await page.waitForTimeout(500)
  expect(await writingIn(page).inputValue()).toBe('')
})

test('what was sent in one tab stands in no other one, but what was typed there since does', async () => {
  const id = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const first = await openOnline(server, ann, { path: `/chat/${id}` })
  // Sharing the context means sharing storage, which makes the two pages tabs of one browser.
  const second = await openOnline(server, ann, { path: `/chat/${id}`, context: first.context() })
  await writingIn(first).fill('Once')
  await field(second).toBe('Once')
  await writingIn(first).press('Enter')
  await field(second).toBe('')

  await writingIn(first).fill('Twice')
  await field(second).toBe('Twice')
  await writingIn(first).press('Enter')
  // Typed over the copy of "Twice" while the first tab is sending it. Clearing up after the
  // sending must spare text that has changed since.
  await writingIn(second).fill('Something else')
  await first.waitForTimeout(1500)
  expect(await writingIn(second).inputValue()).toBe('Something else')
  await writingIn(second).fill('')
  const sent = async () => {
    const { data } = await bob.db.from('messages').select('body').eq('conversation_id', id)
    // A failed read gives undefined, which doesn't match, so the poll simply tries again.
    return data?.map(({ body }) => body)
  }
  await expect.poll(sent).toEqual(['Once', 'Twice'])
})

test('signing out asks where it erases what is nowhere else, and only there', async () => {
  const id = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const page = await openOnline(server, bob, { path: `/chat/${id}` })
  // Presses the button and no more: whether a question follows is what the tests look at.
  const signOut = async () => {
    await page.goto(`${server.url}/settings`)
    await page.getByRole('button', { name: 'Sign out' }).click()
  }
  await writingIn(page).fill('Unsent words')
  await signOut()
  await page.getByText('Drafts: 1').waitFor()
  // Escape declines, and Bob is still signed in with his draft in place.
  await page.keyboard.press('Escape')
  await page.goto(`${server.url}/chat/${id}`)
  await field(page).toBe('Unsent words')
  await writingIn(page).fill('')
  await good(bob.db.from('messages').insert({ conversation_id: id, body: 'Helo' }).select())
  await page.getByRole('article').getByText('Helo').waitFor()
  await reachIntoChat(page)
  // Begins an edit of the last message through the chat's own state, without going through a menu.
  await page.evaluate(() => window.openChat.set({ editing: window.openChat.now().session.messages.at(-1)! }))
  await writingIn(page).fill('Other words')
  await signOut()
  // The changed text of an edit counts as a draft too.
  await page.getByText('Drafts: 1').waitFor()
  await page.keyboard.press('Escape')
  await page.goto(`${server.url}/chat/${id}`)
  await field(page).toBe('Other words')
  // With the edit given up nothing would be lost, so this sign-out leads straight to the start
  // page, with no question.
  await page.getByRole('main').getByRole('button', { name: 'Cancel' }).click()
  await signOut()
  await page.getByText('Get started').waitFor()
})

const address = (page: Page) => {
  const { pathname, search } = new URL(page.url())
  return pathname + search
}

test('the address of a chat beside the list follows the person, and opens one that the stored list doesn’t know', async () => {
  const group = async (p_title: string) =>
    (await good(ann.db.rpc('create_group', { p_title, p_member_ids: [] }))).id as string
  const id = await group('Rowers')
  const topic = await good(ann.db.rpc('create_topic', { p_conversation: id, p_title: 'Boats' }))
  const page = await openOnline(server, ann, { path: `/chats?chat=${id}&topic=${topic}` })
  await writingIn(page).waitFor()
  // Taken before moving about. The same length afterwards shows that the address was replaced on
  // the way; two pushed entries would make it two more.
  const steps = await page.evaluate(() => history.length)
  await page.getByRole('main').getByRole('button', { name: 'Topics', exact: true }).click()
  await expect.poll(() => address(page)).toBe(`/chats?chat=${id}`)
  await page
    .getByRole('main')
    .getByRole('button', { name: /^General/ })
    .click()
  await expect.poll(() => address(page)).toBe(`/chats?chat=${id}&topic=general`)
  await writingIn(page).fill('Here')
  expect(await page.evaluate(() => history.length)).toBe(steps)
  await page.reload()
  await field(page).toBe('Here')

  // Leaves the app while the next group is made, so that the list it has stored can't contain it.
  await page.goto('about:blank')
  const later = await group('Sailors')
  await page.route('**/rpc/list_conversations*', async route => {
    await new Promise(done => setTimeout(done, 2000))
    await route.continue()
  })
  await page.goto(`${server.url}/chats?chat=${later}`)
  await writingIn(page).waitFor()
  // The list comes 2 seconds late. Waiting 3 goes past its arrival, which must not close the chat
  // that was opened without it.
  await page.waitForTimeout(3000)
  expect(await writingIn(page).count()).toBe(1)
})

test('a slow start keeps the address that was asked for', async () => {
  const id = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const context = await newPerson({ storage: sessionOf(ann) })
  // Keeps the profile from arriving until `answer` is called. Till then the app shows its start
  // page, though the session is there.
  const answer = await holdBack(context, '**/profiles?*')
  const page = await openOnline(server, ann, { path: `/chat/${id}`, context })
  await page.getByText('Get started').waitFor()
  answer()
  await writingIn(page).waitFor()
  await expect.poll(() => address(page)).toBe(`/chat/${id}`)
})

test('words typed before one’s own profile has come stay, and an open menu gets the rows that come late', async () => {
  const id = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const context = await newPerson({ storage: sessionOf(ann) })
  // However slow this computer is, the app goes on waiting for the profile.
  await context.addInitScript(() => {
    // The original is kept, as the replacement calls it. A wait of exactly 10 seconds becomes
    // 1,000,000 ms, nearly 17 minutes; other waits stay as they are.
    const wait = window.setTimeout
    window.setTimeout = ((run: () => void, ms = 0) => wait(run, ms === 10_000 ? 1e6 : ms)) as typeof wait
  })
  const tellProfile = await holdBack(context, '**/profiles?*')
  const tellPrivacy = await holdBack(context, /conversations\?select=auto_delete/)
  const page = await openOnline(server, ann, { path: `/chat/${id}`, context })
  await page.getByRole('button', { name: 'Back' }).waitFor()
  // Keys go to whatever has the focus, unlike `fill`, so this also shows that the field can be
  // written in without a click.
  await page.keyboard.type('On my')
  tellProfile()
  await field(page).toBe('On my')
  // Typed on without touching the field: focus and caret have outlasted the arrival of the
  // profile.
  await page.keyboard.type(' way')
  await field(page).toBe('On my way')

  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Edit name' }).waitFor()
  const late = page.getByRole('menuitem', { name: 'Auto-delete' })
  expect(await late.count()).toBe(0)
  // The menu stays open meanwhile, and the missing row has to join it there.
  tellPrivacy()
  await late.waitFor()
})

// The last one: Ann is signed out after it.
test('nothing of an edit or an answer is left on the device by a sign-out', async () => {
  const id = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  await good(ann.db.from('messages').insert({ conversation_id: id, body: 'Between us' }).select())
  const page = await openOnline(server, ann, { path: `/chat/${id}` })
  await page.getByRole('article').getByText('Between us').waitFor()
  await reachIntoChat(page)
  await page.evaluate(() => window.openChat.set({ editing: window.openChat.now().session.messages.at(-1)! }))
  await writingIn(page).fill('Only between us')
  // Searches all of the local storage at once, so it doesn't matter under which key the words are
  // kept.
  const begun = () => page.evaluate(() => JSON.stringify({ ...localStorage }).includes('Only between us'))
  // First they must be there, or finding none after the sign-out would mean nothing.
  await expect.poll(begun).toBe(true)
  await page.goto(`${server.url}/settings`)
  await page.getByRole('button', { name: 'Sign out' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Sign out' }).click()
  await page.getByText('Get started').waitFor()
  // A late write could bring the words back after the sign-out, so it gets a second to do so.
  await page.waitForTimeout(1000)
  expect(await begun()).toBe(false)
})
