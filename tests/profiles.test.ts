/*
 * Opens the pages about people and groups as different persons and checks what each may see and
 * do, often with a request held back or cut off to catch the moment in between. Ann owns the
 * group, Bob is an admin with one right and Cat a plain member; all tests share them and one
 * server. Changes therefore carry over: the test of messaging and blocking needs Cat and Bob to
 * have no direct chat before it. The keyboard test alone runs in an app opened without this
 * server.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, closePages, openApp } from './support/app'
import { openOnline } from './support/online'

let server: TestServer
let ann: Somebody
let bob: Somebody
let cat: Somebody
let group: string
beforeAll(async () => {
  server = await startTestServer()
  const names = { annie: 'Ann Lee', bobby: 'Bob Ray', cathy: 'Cat Fox' }
  // The results come in the order of the names, so the three can be told apart by position.
  const [first, second, third] = await Promise.all(
    Object.entries(names).map(([id, name]) => server.join(id, name)),
  )
  ;[ann, bob, cat] = [first!, second!, third!]
  // Bob and Cat allow invitations from everyone before Ann creates the group with them in it.
  for (const { db } of [bob, cat]) await db.rpc('set_group_invites', { p_value: 'everyone' })
  const made = await good(ann.db.rpc('create_group', { p_title: 'Hikers', p_member_ids: [bob.id, cat.id] }))
  group = String(made.id)
  // Role and rights are written straight into the table, with both ids in the condition so that
  // only Bob's place in this group changes.
  await server.own(query =>
    query(
      "update conversation_members set role = 'admin', rights = '{info}' where conversation_id = $1 and user_id = $2",
      [group, bob.id],
    ),
  )
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

afterEach(closePages)

async function open(person: Somebody, path: string) {
  const page = await openOnline(server, person, { path })
  // The heading of level 2 marks a profile that has loaded. Pages without that mark, such as
  // /manage and /import, are opened with openOnline directly.
  await page.getByRole('heading', { level: 2 }).waitFor()
  return page
}

const sound = (page: Page) => page.getByRole('switch', { name: 'Sound' })

test('owner, admin and member see what each may do', async () => {
  const all = ['Add a description', 'Administrators', 'Group settings']
  const seen = async (person: Somebody) => {
    const page = await open(person, `/about/${group}`)
    // Without this wait an empty page would pass for Cat, who is expected to see none of the
    // three.
    await page.getByRole('button', { name: /^Members/ }).waitFor()
    const rows = await page.getByRole('button').allInnerTexts()
    // Compares beginnings, since a row may go on with more text, and keeps the order of the list
    // above, whatever the order on the page.
    return all.filter(label => rows.some(row => row.startsWith(label)))
  }
  expect(await Promise.all([ann, bob, cat].map(seen))).toEqual([all, all, []])
})

test('a plain member reads at once that they can bring no history into a group', async () => {
  const refusal = 'Only the group owner or an admin can import history into a group'
  const [page, admins] = await Promise.all([
    openOnline(server, cat, { path: '/import', width: 420, height: 800 }),
    openOnline(server, bob, { path: `/import/${group}` }),
  ])
  // The counterpart: on the same route an admin does get the choice of a file.
  await admins.getByText('Choose a file').waitFor()
  await page.getByText(refusal).waitFor()
  expect(await page.getByRole('button', { name: 'Hikers' }).count()).toBe(0)
  // Leaving the group out of the list is not enough; its address has to refuse too.
  await page.goto(`${server.url}/import/${group}`)
  await page.getByText(refusal).waitFor()
  expect(await page.getByText('Choose a file').count()).toBe(0)
})

test('a mute shows at once, goes back when it is refused, and reaches the other device', async () => {
  const [page, other] = await Promise.all([open(ann, `/about/${group}`), open(ann, `/about/${group}`)])
  let answer = () => {}
  // A promise that the test settles by hand. Its function runs at once, so answer is the real one
  // before anybody calls it.
  const stalled = new Promise<void>(done => {
    answer = done
  })
  // Held until answer() and then refused, without the server hearing of it. In the meantime the
  // switch can be seen in its new state.
  await page.route('**/rpc/set_muted', async route => {
    await stalled
    await route.fulfill({ status: 403, json: { message: 'no' } })
  })
  await sound(page).click()
  // Still unanswered here, so this is the page's own guess; the refusal turns it back below.
  await expect.poll(() => sound(page).getAttribute('aria-checked')).toBe('false')
  answer()
  await page.getByRole('dialog').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => sound(page).getAttribute('aria-checked')).toBe('true')

  // From here on presses reach the server, which is what carries them to the other page.
  await page.unroute('**/rpc/set_muted')
  await sound(page).click()
  await expect.poll(() => sound(other).getAttribute('aria-checked')).toBe('false')
  // Back the other way, which also leaves the sound on as it was found.
  await sound(other).click()
  await expect.poll(() => sound(page).getAttribute('aria-checked')).toBe('true')
})

test('of two switches pressed one right after the other both change', async () => {
  // Both start from off, so that a change of either one shows.
  await server.own(query =>
    query('update conversations set adult = false, topics_on = false where id = $1', [group]),
  )
  const page = await openOnline(server, ann, { path: `/manage/${group}` })
  await page.route('**/rpc/**', async route => {
    // Each call takes 300 ms longer, so the second switch is pressed while the first is still
    // being saved.
    await new Promise(done => setTimeout(done, 300))
    // The page may be closed by then.
    await route.continue().catch(() => {})
  })
  for (const name of ['18+ label', 'Topics']) await page.getByRole('switch', { name }).click()
  const saved = () =>
    server.own(query => query('select adult, topics_on from conversations where id = $1', [group]))
  // If one save carried the old value of the other switch along, one of the two would end up
  // false.
  await expect.poll(saved).toEqual([{ adult: true, topics_on: true }])
})

test('only the server says that somebody is gone', async () => {
  const page = await openOnline(server, ann, { path: '/' })
  await page.getByText('Hikers').first().waitFor()
  const lost = '**/rest/v1/profiles?select=*&id=eq.*'
  // Cuts the connection instead of giving an answer: the page knows nothing about the person and
  // may offer only another try.
  await page.route(lost, route => route.abort())
  await page.goto(`${server.url}/person/${cat.id}`)
  const again = page.getByRole('button', { name: 'Try again' })
  await again.waitFor()
  expect(await page.getByText('Profile unavailable').count()).toBe(0)
  await page.unroute(lost)
  await again.click()
  await page.getByRole('heading', { name: 'Cat Fox' }).waitFor()
})

test('who has left a profile is not taken to a chat that opens late', async () => {
  const page = await open(ann, `/person/${cat.id}`)
  let answer = () => {}
  const stalled = new Promise<void>(done => {
    answer = done
  })
  // Holds the chat's opening until the person has gone back to the list.
  await page.route('**/rpc/open_dm', async route => {
    await stalled
    await route.continue()
  })
  await page.getByRole('button', { name: 'Message', exact: true }).click()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.waitForURL(/\/chats$/)
  // The wait begins before the answer is let go, or the response could slip by.
  const opened = page.waitForResponse('**/rpc/open_dm')
  answer()
  await (await opened).finished()
  // Time for a late jump into the chat to happen, if there were one; the address has to be the
  // list's still.
  await page.waitForTimeout(300)
  expect(page.url()).toMatch(/\/chats$/)
})

test('one finds out who somebody is, writes to them, and blocks them', async () => {
  await good(bob.db.from('profiles').update({ bio: 'Hills and lakes' }).eq('id', bob.id).select())
  expect((await bob.db.rpc('set_my_star', { p_x: 0.5, p_y: 0.5 })).error).toBe(null)
  const page = await open(cat, `/person/${bob.id}`)
  await page.getByText('Hills and lakes').waitFor()
  await page.getByText('№1').waitFor()

  const tile = (name: string) => page.getByRole('button', { name, exact: true })
  // There is no chat between the two yet and so nothing to mute. Once "Message" has opened one,
  // the switch appears on the same profile.
  expect(await sound(page).count()).toBe(0)
  await tile('Message').click()
  await page.getByPlaceholder('Message').waitFor()
  await page.goBack()
  await sound(page).waitFor()

  // Two dialogs in a row have a button of this name, so the second is told apart by its question.
  const choose = async (name: string) => {
    await tile('More').last().click()
    await page.getByRole('dialog').getByRole('button', { name }).click()
    await page
      .getByRole('dialog', { name: `${name} this person?` })
      .getByRole('button', { name })
      .click()
  }
  await choose('Block')
  // The Call button tells the state: it goes with the block and returns when the block is lifted.
  await expect.poll(() => tile('Call').count()).toBe(0)
  await choose('Unblock')
  await tile('Call').waitFor()
})

test('beside the list the keyboard goes into the profile and back to the chat', async () => {
  const page = await openApp()
  await page.getByText('Айгерим Омарова').first().click()
  const who = page.getByTitle('Opens the profile')
  await who.press('Enter')
  await page.getByRole('heading', { level: 2 }).waitFor()
  await page.keyboard.press('Tab')
  // Compares inside the page, where the button and the focused element are the same object or not.
  const isFocused = (name: string) =>
    page.getByRole('button', { name }).evaluate(button => button === document.activeElement)
  await expect.poll(() => isFocused('Open the photo')).toBe(true)
  await page.keyboard.press('Escape')
  // Escape gives the focus back to the button that opened the profile, so the keyboard can go on
  // from there.
  await expect.poll(() => who.evaluate(button => button === document.activeElement)).toBe(true)
  await who.press('Enter')
  await page.getByRole('button', { name: 'Message', exact: true }).press('Enter')
  // Beside the list the chat was open all along, so "Message" only has to close the profile.
  await expect.poll(() => page.getByRole('heading', { level: 2 }).count()).toBe(0)
  await page.getByPlaceholder('Message').waitFor()
  expect(page.errors).toEqual([])
})
