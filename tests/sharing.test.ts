/*
 * Hands texts, photos and a file's address to the app, by the workspace's sharing panel or by
 * `/share` itself, and checks which chat they reach and how often. One server, one page of Ann's
 * and the chats are made once and used by the tests in turn, so order matters: the first expects
 * the direct chat to be empty, and the second sends into it. What arrived is read through Bob's
 * client, not from Ann's page.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'

let server: TestServer
let ann: Somebody
let bob: Somebody
let dm: string
let forum: string
let page: Page
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  dm = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  // Comes before the groups are made, as Ann puts Bob into them directly.
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  const hikers = await good(ann.db.rpc('create_group', { p_title: 'Hikers', p_member_ids: [bob.id] }))
  forum = hikers.id
  // Makes Hikers a group with topics, so that a null `topic_id` there says that the text went to
  // the general one.
  await good(ann.db.rpc('create_topic', { p_conversation: forum, p_title: 'Rules' }))
  await server.makeChannel('News', bob, [ann])
  page = await openOnline(server, ann, { path: `/chat/${dm}` })
})
afterAll(async () => {
  // The browser goes first, so that no open page calls a server that has stopped.
  await closeApp()
  await server.close()
})

/** What Bob reads there, without the server's own lines. */
const sent = (conversation: string) =>
  good(
    bob.db
      .from('messages')
      .select('body, topic_id')
      .eq('conversation_id', conversation)
      .neq('message_type', 'system')
      .order('created_at'),
  )

/**
 * Comes back right after the click, before anything is sent, so callers have to wait for the
 * outcome themselves.
 */
async function share(what: string, chat: string) {
  await page.goto(`${server.url}/workspace?panel=sharing`)
  await page.getByRole('button', { name: `Share ${what} into ${chat}` }).click()
}

test('photos that are shared wait in the album, and the words that came with them stand behind the draft', async () => {
  // Leaves a draft unsent in the chat. The shared words must then follow it on a line of their
  // own.
  await writingIn(page).fill('Look at this')
  await share('a text and two photos', 'Bob Ray')
  const album = page.getByRole('dialog')
  await expect.poll(() => album.locator('img').count()).toBe(2)
  const caption = album.getByRole('textbox')
  expect(await caption.inputValue()).toBe('Look at this\nSeen on the way')
  // Nothing may reach Bob while the album still waits for Ann to send it.
  expect(await sent(dm)).toEqual([])
})

test('a text alone is sent once, also after a reload, and in a group with topics to the general one', async () => {
  const text = { body: 'Seen on the way', topic_id: null }
  for (const [name, id] of [
    ['Bob Ray', dm],
    ['Hikers', forum],
  ] as const) {
    await share('a text', name)
    await expect.poll(() => sent(id)).toEqual([text])
    await page.reload()
    await writingIn(page).waitFor()
    // A share that was taken up again after the reload would need a moment to arrive. The whole
    // list is compared, so a second copy would show.
    await page.waitForTimeout(1000)
    expect(await sent(id)).toEqual([text])
  }
})

test('a channel that one can’t post in leads back to the choice', async () => {
  await share('a text', 'News')
  await page.getByText('Pick another chat').waitFor()
  expect(new URL(page.url()).pathname + new URL(page.url()).search).toBe('/share?again=1')
})

test('seven texts go to the chat that is picked by keyboard, in order and once, and Back leaves out the choice', async () => {
  // A new group, so that its list holds the seven texts and nothing before them.
  const group = await good(ann.db.rpc('create_group', { p_title: 'Readers', p_member_ids: [bob.id] }))
  await page.goto(`${server.url}/workspace?panel=sharing`)
  await page.getByRole('button', { name: 'Share seven texts' }).click()
  await page.getByText('To be sent: 7').waitFor()
  // Five of the seven are written out, which leaves the "2 more" below.
  expect(await page.getByText(/^Text \d$/).allTextContents()).toHaveLength(5)
  await page.getByText('and 2 more').waitFor()

  await page.getByRole('button', { name: 'Readers', exact: true }).focus()
  // Down and up lead back to where the focus began, so Enter picks Readers.
  for (const key of ['ArrowDown', 'ArrowUp', 'Enter']) await page.keyboard.press(key)
  const seven = Array.from({ length: 7 }, (_, at) => `Text ${at + 1}`)
  const bodies = async () => (await sent(group.id)).map(({ body }) => body)
  await expect.poll(bodies).toEqual(seven)
  await page.reload()
  await writingIn(page).waitFor()
  await page.waitForTimeout(1000)
  expect(await bodies()).toEqual(seven)
  // One step back must reach the workspace, so the choice may not remain in the history.
  await page.goBack()
  await page.waitForURL(/workspace/)
})

test('a file that came only as its address is named, and with nothing else the choice closes', async () => {
  const items = JSON.stringify([{ kind: 'text', text: 'file:///home/ann/My%20trip.pdf' }])
  // The encoding turns `%20` into `%2520`, so the page still gets an escaped address and has to
  // decode the file's name itself.
  await page.goto(`${server.url}/share?items=${encodeURIComponent(items)}`)
  await page.getByRole('dialog').getByText('My trip.pdf').waitFor()
  await page.waitForURL(/chats/)
})
