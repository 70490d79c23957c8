/*
 * Feeds chat exports to the import page, as a zip built in memory or a folder on disk, and checks
 * what the chat holds afterwards. The helpers form a chain: exported builds the zip, begin hands
 * it to the page and starts the run, readThrough scrolls the chat and returns its messages in
 * order. The first and third tests import into the same chat of Ann and Bob. The first has to run
 * before the third, because it expects exactly the 100 messages written in the setup.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPage, newPerson, openApp } from './support/app'
import { listenTo } from './support/heard'
import { openOnline, sessionOf } from './support/online'
import { coloured } from './support/pictures'

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
let photo: Uint8Array
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  // Raised before the loop, so that its hundred inserts stay within the limit.
  await server.own(query => query("update app.limits set amount = 1000 where name = 'messages'"))
  // Each insert is awaited before the next, so the order of sending follows the numbers. Bob
  // writes the even ones and Ann the odd ones.
  for (let n = 0; n < 100; n++)
    await good(
      (n % 2 ? ann : bob).db
        .from('messages')
        .insert({ conversation_id: chat, body: `new ${n}` })
        .select('id'),
    )
  // The picture is made in a browser page, which is needed for nothing else and closed again. Its
  // bytes serve for every photo in the tests.
  const blank = await openApp({ path: '/404' })
  photo = Buffer.from((await coloured(blank, 1))[0]!.base64, 'base64')
  await blank.close()
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

/** Seven messages a minute, so that only the export's own order tells which comes first. */
function exported(count: number, photos: number[]) {
  // Message 449 falls in minute 64, so it reads "25/12/2019, 11:04 - Anna: old 449". With a photo,
  // the file name stands on that line and "old 449" on the next. The hour stays below 24 for up to
  // 5880 messages.
  const lines = Array.from({ length: count }, (_, n) => {
    const minute = Math.floor(n / 7)
    const time = `${String(10 + Math.floor(minute / 60)).padStart(2, '0')}:${String(minute % 60).padStart(2, '0')}`
    const said = photos.includes(n) ? `${n}.jpg (file attached)\nold ${n}` : `old ${n}`
    return `25/12/2019, ${time} - ${n % 2 ? 'Anna' : 'Bobby'}: ${said}`
  })
  const files = Object.fromEntries(photos.map(n => [`${n}.jpg`, photo]))
  const buffer = Buffer.from(zipSync({ 'WhatsApp Chat with Bobby.txt': strToU8(lines.join('\n')), ...files }))
  return { name: 'WhatsApp Chat with Bobby.zip', mimeType: 'application/zip', buffer }
}

async function begin(page: Page, file: ReturnType<typeof exported>) {
  // The wait starts before the click, since the event could otherwise pass unnoticed.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: /Choose a file/ }).click()
  await (await chooser).setFiles(file)
  await page.getByRole('button', { name: 'Import', exact: true }).click()
}

/**
 * A picture that has not loaded has a naturalWidth of 0. One image 400 pixels wide is enough,
 * whatever other images the message holds.
 */
const loaded = (message: Locator) =>
  expect
    .poll(() =>
      message.locator('img').evaluateAll(all => all.map(each => (each as HTMLImageElement).naturalWidth)),
    )
    .toContain(400)

/** What stands in the chat, read from its beginning to its end. */
async function readThrough(page: Page, first: string) {
  const list = page.getByRole('main').getByRole('article')
  // The wheel acts on what lies under the mouse, so the mouse has to be over the list first.
  await list.last().hover()
  await expect
    .poll(
      async () => {
        await page.mouse.wheel(0, -3000)
        return (await list.first().textContent())?.includes(first)
      },
      { timeout: 60_000, interval: 60 },
    )
    .toBe(true)
  // A set keeps the order in which its entries were first added, so messages read again on the way
  // down don't change the result.
  const seen = new Set<string>()
  await expect
    .poll(
      async () => {
        const texts = await list.evaluateAll(all => all.map(each => each.textContent ?? ''))
        // A text without such a number is kept whole, so an unexpected article shows up as an
        // extra entry in the comparison.
        for (const text of texts) seen.add(/(?:old|new) \d+/.exec(text)?.[0] ?? text)
        // Small steps, because a message that is in the list at no reading would be missing from
        // the result.
        await page.mouse.wheel(0, 400)
        return seen.has('new 99')
      },
      { timeout: 60_000, interval: 60 },
    )
    .toBe(true)
  return [...seen]
}

test('a history comes in once, however it was broken off, and stands in both chats at once', async () => {
  const file = exported(450, [40, 130, 131, 260, 449])
  const context = await newPerson({ storage: sessionOf(bob) })
  await listenTo(context)
  const theirs = await openOnline(server, bob, { path: `/chat/${chat}`, context })
  expect(await readThrough(theirs, 'new 0')).toHaveLength(100)
  const list = async () =>
    (await good(bob.db.rpc('list_conversations'))).map(
      ({ id, unread, preview, updated_at }: Record<string, unknown>) => [id, unread, preview, updated_at],
    )
  // Imported messages are old, so they must change neither the unread count nor the preview, the
  // date or the order of the chats. The same list is compared at the end.
  const before = await list()
  // Back to the beginning, where "new 0" is the first message. Its place on the screen is the
  // measure for whether the import moves the reader.
  await theirs.mouse.wheel(0, -30_000)
  await theirs.waitForTimeout(500)
  const place = (await theirs.getByRole('article').first().boundingBox())!

  // The delay leaves time to close the page in mid-run. The pattern below waits for a count from
  // 100 to 399, so by that count at least 51 messages are still to come.
  const slow = server.fail({ on: 'rpc/import_', delayMs: 400 })
  const first = await openOnline(server, ann, { path: `/import/${chat}` })
  await begin(first, file)
  await first.getByText(/Importing… (?:[1-3]\d\d) of 450/).waitFor()
  await first.close()
  slow()
  // Their chat has the first part by now, so the rest comes in between it and what they read.
  await theirs.getByRole('article').filter({ hasText: 'old' }).first().waitFor({ state: 'attached' })

  const again = await openOnline(server, ann, { path: `/import/${chat}` })
  await begin(again, file)
  const said = await again.getByText(/Imported: /).textContent()
  // How far the first run got varies, so only the sum is fixed: if 200 were stored before the page
  // closed, this run reports 250 imported and 200 already there.
  const [, inserted, existed] = /Imported: (\d+)\. Already there: (\d+)/.exec(said!)!
  expect([Number(inserted) > 0, Number(existed) > 0, Number(inserted) + Number(existed)]).toEqual([
    true,
    true,
    450,
  ])
  await again.getByRole('button', { name: 'Open chat' }).click()

  // The export is from 2019, so all of it stands before the messages written in the setup.
  const all = [
    ...Array.from({ length: 450 }, (_, n) => `old ${n}`),
    ...Array.from({ length: 100 }, (_, n) => `new ${n}`),
  ]
  await theirs.waitForTimeout(2500)
  // Whoever reads there stays there.
  const beginning = theirs.getByRole('article').filter({ hasText: /new 0(?!\d)/ })
  // A precision of -1 allows a difference of less than 5 pixels.
  expect((await beginning.boundingBox())!.y).toBeCloseTo(place.y, -1)
  for (const page of [theirs, again]) {
    expect(await readThrough(page, 'old 0')).toEqual(all)
    expect(page.errors).toEqual([])
  }
  const last = theirs.getByRole('article').filter({ hasText: 'old 449' })
  // readThrough left this page at the end of the chat, a hundred messages below this one, so it
  // has to be scrolled back into the list.
  while (!(await last.isVisible())) await theirs.mouse.wheel(0, -300)
  await loaded(last)
  expect(await list()).toEqual(before)
  expect(await theirs.evaluate(() => window.media.size)).toBe(0)
})

test('photos without room wait for the next run, which adds them and nothing else', async () => {
  // A group of Bob's own that starts without messages, so the count at the end covers the import
  // alone.
  const { id } = await good(bob.db.rpc('create_group', { p_title: 'Trip', p_member_ids: [] }))
  const allow = (most: number) =>
    server.own(query => query("update app.limits set amount = $1 where name = 'import_photos'", [most]))
  // Five of the ten messages carry photos and three photos are allowed, so 5 + 3 = 8 messages come
  // in and 2 wait. The second run then finds 8 and adds 2.
  await allow(3)
  const page = await openOnline(server, bob, { path: '/import', width: 420, height: 800 })
  await page.getByRole('button', { name: 'Trip' }).click()
  await begin(page, exported(10, [1, 3, 5, 7, 9]))
  await page.getByText('Photos not imported: 2').waitFor()
  expect(await page.getByText('Imported: 8. Already there: 0.').count()).toBe(1)
  await allow(100)
  // Cut off before the click, so that the run meets the missing connection at its start. Nothing
  // is clicked after the connection returns.
  await page.context().setOffline(true)
  await page.getByRole('button', { name: 'Continue import' }).click()
  await page.getByText('No connection to the server').waitFor()
  // It goes on by itself.
  await page.context().setOffline(false)
  await page.getByText('Imported: 2. Already there: 8.').waitFor()
  expect(await page.getByRole('button', { name: 'Continue import' }).count()).toBe(0)
  expect(await good(bob.db.from('messages').select('id').eq('conversation_id', id))).toHaveLength(10)
})

test('a run ends with its account, also when another tab leaves it', async () => {
  // Imported messages are grouped by the account they are stored under. One row for Ann is
  // expected although the export names two people, and a second row would mean that some went in
  // as Bob.
  const brought = () =>
    server.own(query =>
      query(
        `select sender_id as who, count(*)::int from messages
        where imported_from is not null and conversation_id = $1 group by 1`,
        [chat],
      ),
    )
  // Without imported messages the query gives no row, which counts as 0.
  const before = (await brought())[0]?.count ?? 0
  // Photos are held up as well as the import calls, so that the run is still going when the
  // account changes.
  const end = server.fail({ on: 'rpc/import_|attachments', delayMs: 150 })
  const page = await openOnline(server, ann, { path: `/import/${chat}` })
  const other = await newPage(page.context())
  await other.goto(`${server.url}/404`)
  await begin(
    page,
    exported(
      60,
      Array.from({ length: 30 }, (_, n) => 2 * n),
    ),
  )
  await page.getByText(/Importing… (?:[4-9]|\d\d) of 60/).waitFor()
  // Tabs of one context share localStorage, and the storage event reaches the other tabs but not
  // the one that writes. The importing page thus learns of Bob's session from outside.
  await other.evaluate(stored => {
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value)
  }, sessionOf(bob))
  // Time in which a run that had not ended would go on writing.
  await page.waitForTimeout(3000)
  end()
  const after = await brought()
  expect(after).toEqual([{ who: ann.id, count: expect.any(Number) }])
  // The chat may already hold what the first test imported, so only the difference counts.
  expect(after[0]!.count - before).toBeLessThan(60)
  await page.close()
})

test('the demo takes in a folder too, and has its photos after a reload', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmo-folder-'))
  mkdirSync(join(folder, 'photos'))
  writeFileSync(join(folder, 'photos/1.jpg'), photo)
  // The day is padded with a single zero, so n has to stay between 1 and 9.
  const at = (n: number) => ({
    id: n,
    type: 'message',
    date: `2020-02-0${n}T10:00:00`,
    from: n % 2 ? 'Me' : 'Friend',
  })
  const messages = [
    { ...at(1), text: 'How was it?' },
    { ...at(2), text: 'Like this', photo: 'photos/1.jpg', reply_to_message_id: 1 },
  ]
  writeFileSync(join(folder, 'result.json'), JSON.stringify({ name: 'Friend', id: 7, messages }))
  const page = await openApp({ path: '/import' })
  await page.getByRole('main').getByRole('button').filter({ hasNotText: 'Back' }).nth(1).click()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: /folder/ }).click()
  await (await chooser).setFiles(folder)
  await page.getByRole('radio', { name: /^Me/ }).click()
  await page.getByRole('button', { name: 'Import', exact: true }).click()
  await page.getByText('Imported: 2. Already there: 0.').waitFor()
  // Removed before the reload, so the photo seen afterwards can't have been read from the folder.
  rmSync(folder, { recursive: true })
  await page.getByRole('button', { name: 'Open chat' }).click()
  await page.getByRole('article').first().waitFor()
  // Beside the list.
  expect(new URL(page.url()).pathname).toBe('/chats')
  await page.reload()
  const brought = page.getByRole('article').filter({ hasText: 'Imported from Telegram' })
  await brought.last().hover()
  // The photo belongs to the second message, so last() is the right one only when both are in the
  // list.
  while ((await brought.count()) < 2) await page.mouse.wheel(0, -2000)
  await loaded(brought.last())
  expect(page.errors).toEqual([])
})
