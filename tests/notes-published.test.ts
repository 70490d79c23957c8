/*
 * Publishes notes to channels through a test server and looks at what arrives, once on a
 * subscriber's page and once in the database. Server and people are shared by both tests, while
 * each makes channels with names of its own. The pages are closed before the server they talk to.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'
import { coloured, seenIn } from './support/pictures'

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

it('a note with two photos is one album for the subscriber, and its channel is chosen the next time', async () => {
  const channel = await server.makeChannel('Walks', ann, [bob])
  // With a second channel there is a choice to make, which the disabled button and the radio below
  // depend on.
  await server.makeChannel('Other', ann, [bob])
  const page = await openOnline(server, ann, { path: '/space' })
  await page.getByRole('button', { name: 'New note' }).click()
  await page.getByLabel('Note text').waitFor()
  await page.keyboard.type('Around the lake')
  for (const { name, type, base64 } of await coloured(page, 2)) {
    // The chooser is awaited from before the click, since its event comes at once and is not
    // repeated.
    const choosing = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Photo' }).last().click()
    await (await choosing).setFiles([{ name, mimeType: type, buffer: Buffer.from(base64, 'base64') }])
    // The names begin with the photo's number, so after photo 1 one image is expected and after
    // photo 2 two. This also keeps the second from overtaking the first.
    await expect.poll(() => page.getByLabel('Note text').locator('img').count()).toBe(Number(name[0]))
  }
  await page.keyboard.type('Twelve _easy_ miles')
  await page.getByRole('button', { name: 'Publish to Channel' }).click()
  await page.getByText('Photos: 2').waitFor()
  expect(await page.getByRole('button', { name: 'Choose a channel' }).isDisabled()).toBe(true)
  await page.getByRole('radio', { name: 'Walks' }).click()
  await page.getByRole('button', { name: 'Publish to “Walks”' }).click()
  const album = page.getByRole('dialog')
  await expect.poll(() => album.locator('img').count()).toBe(2)
  await album.getByRole('button', { name: 'Send' }).click()

  const there = await openOnline(server, bob, { path: `/chat/${channel}` })
  const post = there.locator('article').last()
  // The underscores typed around "easy" are gone here: the post carries formatting, not its signs.
  await post.getByText('Twelve easy miles').waitFor()
  await post.getByText('Around the lake').waitFor()
  await expect.poll(() => post.locator('img').count()).toBe(2)
  const seen = await seenIn(there, (await there.locator('article').count()) - 1)
  // Checks the order as well as the number of photos.
  expect(seen.map(({ number }) => number)).toEqual([1, 2])

  await page.goto(`${server.url}/space`)
  await page.getByRole('button', { name: 'Around the lake' }).click()
  await page.getByRole('button', { name: 'Publish to Channel' }).click()
  // No radio is clicked this time; the button names the channel at once because the earlier choice
  // was kept.
  await page.getByRole('button', { name: 'Publish to “Walks”' }).waitFor()
  await page.getByText('Remembered', { exact: true }).waitFor()
})

it('a text too long to stand under a photo comes before it, in posts of its own', async () => {
  const channel = await server.makeChannel('Essays', ann)
  const page = await openOnline(server, ann, { path: '/space' })
  await page.getByRole('button', { name: 'New note' }).click()
  await page.getByLabel('Note text').waitFor()
  // Nine characters a thousand times make 9000, put in at one stroke rather than key by key.
  await page.keyboard.insertText('Walk on. '.repeat(1000))
  const { name, type, base64 } = (await coloured(page, 1))[0]!
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Photo' }).last().click()
  await (await choosing).setFiles([{ name, mimeType: type, buffer: Buffer.from(base64, 'base64') }])
  await page.getByLabel('Note text').locator('img').waitFor()
  await page.getByRole('button', { name: 'Publish to Channel' }).click()
  await page.getByRole('radio', { name: 'Essays' }).click()
  await page.getByRole('button', { name: 'Publish to “Essays”' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Send' }).click()
  const posts = () =>
    server.own(query =>
      query('select length(body) as words from messages where conversation_id = $1 order by created_at', [
        channel,
      ]),
    )
  // Three posts with words, then one without: the photo comes last. An empty body and a null one
  // both count as wordless, since neither 0 nor null is greater than 0.
  await expect
    .poll(async () => (await posts()).map(({ words }) => words > 0))
    .toEqual([true, true, true, false])
})
