/*
 * Follows files through a chat: sending, opening, saving, and what happens when a download breaks,
 * a link is late or the message is deleted. Ann sends by dropping files into the chat, and Bob
 * mostly opens them on a page of his own. The people, the chat and its messages are shared, so an
 * archive sent in the first test is opened again in a later one. Requests to the file service are
 * recorded, which shows whether bytes were fetched again, resumed or not asked for.
 */
import { createHash, randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { strToU8, zipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { good } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { dialogsGone } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'
import { dropFiles } from './support/pictures'

/**
 * 300 logs and two more entries make the 302 the tests expect. The random megabyte is stored
 * uncompressed, so a cut at 40% falls well inside the archive.
 */
const archive = Buffer.from(
  zipSync({
    ...Object.fromEntries(Array.from({ length: 300 }, (_, n) => [`logs/${n}.log`, strToU8(`${n}`)])),
    'a/b/readme.md': strToU8('# Keys\n\nWith the *neighbour*.'),
    'data.bin': [randomBytes(1_000_000), { level: 0 }],
  }),
)

/**
 * Returns once each name is on the page, which doesn't yet mean the upload has finished. The page
 * stays open, and its context is the caller's to close.
 */
async function send(files: Record<string, Buffer>) {
  const page = await openOnline(server, ann, { path: `/chat/${chat}` })
  await writingIn(page).waitFor()
  const given = Object.entries(files).map(([name, bytes]) => ({
    name,
    type: '',
    base64: bytes.toString('base64'),
  }))
  await dropFiles(page, given)
  for (const name of Object.keys(files)) await page.getByText(name).first().waitFor()
  return page
}

/** The ranges asked of the file service; an empty one asks for all. */
function askedBy(page: Page) {
  const asked: string[] = []
  page.on('request', request => {
    if (/\/f\//.test(request.url())) asked.push(request.headers().range ?? '')
  })
  // The list goes on filling after it is returned, so it must be asked for before the press whose
  // requests count.
  return asked
}

/** The line breaks once the page has read so much. */
const cutFirstFile = (page: Page, cut: number) =>
  page.evaluate(cut => {
    const whole = window.fetch
    window.fetch = async (address, options) => {
      // Past the browser's cache, so that the bytes really come from the service.
      const answer = await whole(address, { ...options, cache: 'no-store' })
      if (!String(address).includes('/f/')) return answer
      // The original is back as soon as the first file has answered, so only one download is
      // broken and the next try runs freely.
      window.fetch = whole
      const bytes = new Uint8Array(await answer.arrayBuffer())
      const body = new ReadableStream({
        start(line) {
          line.enqueue(bytes.subarray(0, cut))
          // An error empties a stream's queue at once. The pause lets the page read the first part
          // before the line breaks.
          setTimeout(() => line.error(new TypeError('network error')), 300)
        },
      })
      // The headers still state the full length, so the page can tell how much is missing.
      return new Response(body, { headers: answer.headers })
    }
  }, cut)

test('a broken download goes on where it broke, and its file is one for the pane, the screen and the disk', async () => {
  const sender = await send({ 'Moving.zip': archive })
  const page = await openOnline(server, bob, { path: `/chats?chat=${chat}` })
  const asked = askedBy(page)
  // Rounded up, so that the share read doesn't fall just short of the 40% shown below.
  const cut = Math.ceil(archive.length * 0.4)
  await cutFirstFile(page, cut)
  // The second request for the file, which is the first attempt to go on, is refused once because
  // its link has expired.
  server.fail({ on: 'GET /f/', every: 2, times: 1, answer: { status: 403, json: { code: 'link_expired' } } })

  const file = page.locator('article', { hasText: 'Moving.zip' }).getByText('Moving.zip')
  await file.click()
  await page.getByText('Loading 40%').waitFor()
  await page.getByText('Files in the archive: 302').waitFor()
  // First the whole file, then the rest, refused, then the same rest again with success. The part
  // already read is never fetched twice.
  expect(asked).toEqual(['', `bytes=${cut}-`, `bytes=${cut}-`])

  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save' }).click()
  const sha = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')
  expect(sha(await readFile(await (await download).path()))).toBe(sha(archive))

  await page.keyboard.press('Escape')
  await page.setViewportSize({ width: 420, height: 800 })
  await file.click()
  await page.getByText('Files in the archive: 302').waitFor()
  expect(new URL(page.url()).pathname).toBe('/file-view')
  // Neither saving nor opening it again on the narrow screen may ask the service once more.
  expect(asked).toHaveLength(3)
  await Promise.all([page, sender].map(each => each.context().close()))
})

test('a double click on a file downloads it once', async () => {
  await send({ 'Boat.gpx2': randomBytes(2000) })
  const page = await openOnline(server, bob, { path: `/chats?chat=${chat}` })
  let downloads = 0
  page.on('download', () => {
    downloads += 1
  })
  const file = page.locator('article', { hasText: 'Boat.gpx2' }).getByText('Boat.gpx2')
  await file.dblclick({ delay: 150 })
  // Leaves time for a second download to turn up. The single click afterwards must still bring
  // one, so the guard may not outlast the double click.
  await page.waitForTimeout(2000)
  expect(downloads).toBe(1)
  await file.click()
  await expect.poll(() => downloads).toBe(2)
})

test('an entry of an archive lies over its list, which stays where it was', async () => {
  // Relies on 'Moving.zip', which the first test left in the chat.
  const page = await openOnline(server, bob, { path: `/chats?chat=${chat}` })
  await page.locator('article').getByText('Moving.zip').click()
  const first = page.getByRole('button', { name: 'logs/0.log' })
  await first.focus()
  // The entry lies at the far end of a long list, so its position afterwards shows whether the
  // scrolling survived.
  await page.keyboard.press('End')
  const readme = page.getByRole('button', { name: 'a/b/readme.md' })
  await readme.waitFor()
  const top = async () => Math.round((await readme.boundingBox())!.y)
  await readme.focus()
  const before = await top()
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Keys' }).waitFor()
  expect(await readme.isVisible()).toBe(false)
  await page.keyboard.press('Escape')
  await readme.waitFor()
  expect(await top()).toBe(before)
  // The arrow leads to 'data.bin' only if closing the entry gave the focus back to
  // 'a/b/readme.md'.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'data.bin' }).getByText("can't preview").waitFor()
  await page.keyboard.press('Escape')
  await dialogsGone(page)
  await page.keyboard.press('Escape')
  await writingIn(page).waitFor()
  await page.context().close()
})

test('a file whose link comes late opens over nothing that was opened meanwhile', async () => {
  const sender = await send({ 'Late.md': Buffer.from('Too late') })
  const page = await openOnline(server, bob, { path: `/chats?chat=${chat}` })
  const file = page.locator('article').getByText('Late.md')
  await file.waitFor()
  let answer = () => {}
  // Settles when the page asks for the link. By then `answer` holds the function that lets the
  // request go on.
  const asked = new Promise<void>(hear =>
    page.route('**/v1/links', async route => {
      hear()
      await new Promise<void>(done => {
        answer = done
      })
      await route.continue().catch(() => {})
    }),
  )
  await file.click()
  await asked
  await page.getByTitle('Opens the profile').click()
  await page.getByText('@annie').waitFor()
  const answered = page.waitForResponse('**/v1/links')
  answer()
  await answered
  // Gives the file time to open wrongly over the profile.
  await page.waitForTimeout(500)
  expect(await page.getByText('Too late').count()).toBe(0)
  await Promise.all([page, sender].map(each => each.context().close()))
})

test('a link in a document takes nobody out of the app unasked', async () => {
  const page = await send({ 'Plan.pdf': Buffer.from('%PDF-1.4') })
  // The file is opened only after the upload is through.
  await page.getByText('Sending').waitFor({ state: 'hidden' })
  await page.locator('article').getByText('Plan.pdf').last().click()
  // A press would hang while the browser's own reader still loads.
  const isAsked = () =>
    page.evaluate(() => {
      document.querySelector('iframe')?.focus()
      // `dispatchEvent` returns false when a listener cancelled the event, so `true` here means
      // the page would ask before it is left.
      return !dispatchEvent(new Event('beforeunload', { cancelable: true }))
    })
  await expect.poll(isAsked).toBe(true)
  await page.context().close()
})

test('a word without an end freezes nothing', async () => {
  // 300,000 letters without a space leave no ordinary place to break the line.
  const page = await send({ 'Endless.md': Buffer.from('ش'.repeat(300_000)) })
  await page.locator('article').getByText('Endless.md').click()
  const started = Date.now()
  await page.getByRole('button', { name: 'Save', exact: true }).waitFor()
  await page.getByText('شششش').waitFor()
  // The second frame begins only after the first was handled, so the time measured includes
  // drawing the text.
  await page.evaluate(() => new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn))))
  expect(Date.now() - started).toBeLessThan(20_000)
  await page.context().close()
})

test('a protected chat keeps its files, and one that is deleted leaves the screen', async () => {
  const sender = await send({
    'Plan.docx': Buffer.from('PK'),
    'Costs.csv': Buffer.from('Boat,900'),
    'Keys.md': Buffer.from('# Under the mat'),
  })
  const messages = ann.db.from('messages').select('id').eq('conversation_id', chat)
  const page = await openOnline(server, bob, { path: `/chats?chat=${chat}` })
  await page.locator('article').getByText('Keys.md').click()
  const text = page.getByRole('heading', { name: 'Under the mat' })
  await text.waitFor()
  const save = page.getByRole('button', { name: 'Save' })
  await save.waitFor()

  // 'Keys.md' was dropped last, so its message is taken to be the newest.
  const [newest] = await good(messages.order('created_at', { ascending: false }).limit(1))
  await good(ann.db.rpc('set_protected', { p_conversation: chat, p_on: true }))
  // The protection has to reach the file that is already open, without a reload.
  await save.waitFor({ state: 'detached' })
  // Three clicks would normally select the whole line; here the selection must stay empty.
  await text.click({ clickCount: 3 })
  expect(await page.evaluate(() => String(getSelection()))).toBe('')

  await good(ann.db.rpc('delete_message', { p_message: newest!.id }))
  await page.getByText("Couldn't open the file").waitFor()
  expect(await text.count()).toBe(0)

  // What the app can't show itself would end up on the disk, or among one's own sheets.
  await page.getByRole('button', { name: 'Back' }).last().click()
  // Recording starts only now, because 'Keys.md' was fetched before the chat was protected. For
  // the two files below not one request may go out.
  const asked = askedBy(page)
  for (const name of ['Plan.docx', 'Costs.csv']) {
    await page.locator('article').getByText(name).click()
    await page.getByText('Velmo can’t show this file').waitFor()
    await page.keyboard.press('Escape')
    await page.getByText('Velmo can’t show this file').waitFor({ state: 'detached' })
  }
  expect(asked).toEqual([])
  await Promise.all([page, sender].map(each => each.context().close()))
})
