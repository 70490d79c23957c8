/*
 * Checks, through Bob's browser and queries straight to the database, that a look into a chat
 * leaves it unread and that the media page finds old photos without asking for the same stretch
 * twice. Both tests write into the same `chat` on the same `server`. Messages go in through Ann's
 * client, her page or `server.own`, and Bob's page is then watched.
 */
import { expect, test } from 'vitest'
import { good } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'
import { coloured, dropFiles } from './support/pictures'

test('whoever looks into a chat has not read it', async () => {
  for (let n = 1; n <= 20; n++)
    await good(
      ann.db
        .from('messages')
        .insert({ conversation_id: chat, sender_id: ann.id, body: `Line ${n}` })
        .select(),
    )
  const theirs = await openOnline(server, bob, { path: '/chats' })
  const row = theirs.getByRole('button', { name: /Ann Lee/ })
  await row.getByText('20', { exact: true }).waitFor()
  await row.click({ button: 'right' })
  const peek = theirs.getByRole('dialog', { name: 'Ann Lee' })
  await peek.getByText('Line 20').hover()
  await theirs.mouse.wheel(0, -2000)
  await expect
    .poll(() => peek.getByText(/^Line 1\s/).evaluate(line => line.getBoundingClientRect().top))
    .toBeGreaterThan(0)
  // Leaves time for a read mark to be sent. Without the pause the check could pass while one was
  // still under way.
  await theirs.waitForTimeout(1500)
  const hasRead = () =>
    server.own(async query => {
      // True as soon as even the oldest message counts as read. A null `read_at` would give null,
      // which fails the `toBe(false)` below.
      const [bobs] = await query(
        `select read_at >= (select min(created_at) from messages) as read from app.member_state where user_id = $1`,
        [bob.id],
      )
      return bobs!.read
    })
  expect(await hasRead()).toBe(false)
  expect(await row.getByText('20', { exact: true }).count()).toBe(1)

  await peek.getByRole('button', { name: 'Open the chat' }).click()
  await expect.poll(hasRead).toBe(true)
  await theirs.context().close()
})

test('photos far back are found by themselves, and each page is read once', async () => {
  const mine = await openOnline(server, ann, { path: `/chat/${chat}` })
  await writingIn(mine).waitFor()
  await dropFiles(mine, await coloured(mine, 15))
  await mine.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  const albums = () => server.own(query => query("select id from messages where message_type = 'image'"))
  // The fifteen pictures arrive as two messages, so photos can't be counted by rows.
  await expect.poll(async () => (await albums()).length).toBe(2)
  await server.own(async query => {
    // Past the triggers that would date them today.
    await query('set local session_replication_role = replica')
    // The photos go back a day, and the lines start eight hours ago, one second apart. 3,000
    // seconds are 50 minutes, so all lines are newer than the photos and must be paged through
    // first.
    await query("update messages set created_at = created_at - interval '1 day'")
    await query(
      `insert into messages (conversation_id, sender_id, body, created_at)
      select $1, $2, 'Line ' || n, app.now() - interval '8 hours' + n * interval '1 second' from generate_series(1, 3000) n`,
      [chat, ann.id],
    )
  })
  await mine.context().close()

  const theirs = await openOnline(server, bob, { path: '/chats' })
  const asked: string[] = []
  // Listens before the media page is opened, so that its first requests are noted too.
  theirs.on('request', request => {
    const { pathname, searchParams } = new URL(request.url())
    if (pathname.endsWith('/messages')) asked.push(searchParams.getAll('created_at').join())
  })
  await theirs.goto(`${server.url}/media/${chat}`)
  await expect.poll(() => theirs.getByRole('button', { name: 'Photo' }).count()).toBe(15)
  await theirs.getByText('Looking through').waitFor({ state: 'detached' })
  // Requests for what is older than some time start with `lt.`. The same bounds asked for twice
  // would make the set smaller than the list.
  const pages = asked.filter(time => time.startsWith('lt.'))
  expect(pages.length).toBeGreaterThan(25)
  expect(new Set(pages).size).toBe(pages.length)

  // `nth` counts from 0, so 3 is the fourth photo.
  await theirs.getByRole('button', { name: 'Photo' }).nth(3).click()
  const viewer = theirs.getByRole('dialog', { name: 'Photo' })
  await viewer.getByText('4 of 15').waitFor()
  await theirs.keyboard.press('Escape')
  expect(theirs.errors).toEqual([])
})
