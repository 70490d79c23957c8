/*
 * Follows stories from a picked photo through turning, cutting and publishing to being watched,
 * deleted or cancelled. Ann publishes and Bob watches, each on a page of their own against one
 * backend, and the results are also read from the database. The photo is a grid of coloured
 * fields, so the corners of the stored picture tell how it was turned and cut. The tests run in
 * order on the same data: the first removes its story again, and the second counts on that.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { front } from './support/moves'
import { openOnline } from './support/online'

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  await good(ann.db.rpc('create_group', { p_title: 'Hiking', p_member_ids: [bob.id] }))
})
afterAll(async () => {
  // The pages go first, so that none is left calling a server that has stopped.
  await closeApp()
  await server.close()
})

const COLUMNS = 8
const ROWS = 6

/** Each field of the grid has a colour of its own, which says where it was: red by the column, green by the row. */
async function gridPhoto(page: Page, width: number, height: number) {
  const bytes = await page.evaluate(
    async ([width, height, columns, rows]) => {
      const canvas = new OffscreenCanvas(width!, height!)
      const context = canvas.getContext('2d')!
      for (let x = 0; x < columns!; x++)
        for (let y = 0; y < rows!; y++) {
          // The last column gives 20 + 7 × 30 = 230 and the last row 20 + 5 × 40 = 220, so no
          // colour runs past 255. The wide steps let `look` recognise a field after JPEG has
          // shifted its colour a little.
          context.fillStyle = `rgb(${20 + x * 30} ${20 + y * 40} 120)`
          context.fillRect((x * width!) / columns!, (y * height!) / rows!, width! / columns!, height! / rows!)
        }
      // A plain array, because a typed one or a blob doesn't come out of `evaluate` as such.
      return [...new Uint8Array(await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer())]
    },
    [width, height, COLUMNS, ROWS],
  )
  return { name: 'grid.png', mimeType: 'image/png', buffer: Buffer.from(bytes) }
}

/** Size and type of a stored picture, and the fields in its four corners. */
const look = (page: Page, url: string) =>
  page.evaluate(async url => {
    const blob = await (await fetch(url)).blob()
    const bitmap = await createImageBitmap(blob)
    const { width, height } = bitmap
    const context = new OffscreenCanvas(width, height).getContext('2d')!
    context.drawImage(bitmap, 0, 0)
    // Nine pixels inside the picture, away from its outermost edge.
    const corners = [
      [9, 9],
      [width - 9, 9],
      [9, height - 9],
      [width - 9, height - 9],
    ].map(([x, y]) => {
      // Undoes the formula in `gridPhoto`: a red of 233 gives 213 / 30 = 7.1, which rounds to
      // column 7.
      const [red, green] = context.getImageData(x!, y!, 1, 1).data
      // Without a minus before a zero.
      return [Math.round((red! - 20) / 30) + 0, Math.round((green! - 20) / 40) + 0]
    })
    return { type: blob.type, width, height, corners }
  }, url)

async function pickPhoto(page: Page, press: () => Promise<unknown>, width = 1600, height = 1200) {
  const photo = await gridPhoto(page, width, height)
  // Waits before `press` runs, as the chooser may open during it. The promise is awaited
  // afterwards, when the click is done.
  const chooser = page.waitForEvent('filechooser')
  await press()
  await (await chooser).setFiles(photo)
  const composer = page.getByRole('dialog', { name: 'Add a story' })
  // The composer is handed back once the picture is in place and it is no longer busy, so callers
  // can press its buttons at once.
  await composer.locator('[aria-busy="false"] image').waitFor()
  return composer
}

const rings = (page: Page) =>
  page.locator('[data-ring]').evaluateAll(all => all.map(each => each.getAttribute('data-ring')))

test('a photo is turned, cut and published, and the other watches it', async () => {
  const narrow = { width: 420, height: 800, path: '/chats' }
  const mine = await openOnline(server, ann, narrow)
  await mine.getByRole('button', { name: 'Stories', exact: true }).click()
  const composer = await pickPhoto(mine, () => mine.getByRole('button', { name: 'My story' }).click())
  await composer.getByRole('button', { name: 'Rotate' }).click()
  await composer.getByRole('radio', { name: '9:16' }).click()
  const caption = composer.getByRole('textbox')
  await caption.fill('x'.repeat(195))
  // The family looks like one character but is eight UTF-16 units long. The two letters still fit
  // after the 195, the family doesn't, and it is dropped whole instead of being cut down to a
  // part.
  await mine.keyboard.insertText('yy👨‍👩‍👧')
  expect(await caption.inputValue()).toBe(`${'x'.repeat(195)}yy`)
  await caption.fill('  On the ridge ')
  await composer.getByRole('button', { name: 'Publish' }).click()
  await composer.waitFor({ state: 'hidden' })
  const [story] = await good(ann.db.from('stories').select('storage_path, caption, width, height'))
  // Turned, 1600 × 1200 becomes 1200 × 1600, and 9:16 of that height is 900 wide. The 300 pixels
  // lost are 150 on each side, less than the 200 of one row, so rows 0 and 5 still reach the
  // corners. The caption has lost its outer spaces.
  expect(story).toMatchObject({ caption: 'On the ridge', width: 900, height: 1600 })
  const link = await ann.db.storage.from('stories').createSignedUrl(story!.storage_path, 60)
  // The right edge has become the top, and a field's worth is gone on either side.
  expect(await look(mine, link.data!.signedUrl)).toEqual({
    type: 'image/jpeg',
    width: 900,
    height: 1600,
    corners: [
      [7, 0],
      [7, 5],
      [0, 0],
      [0, 5],
    ],
  })

  const theirs = await openOnline(server, bob, narrow)
  await theirs.getByRole('button', { name: 'Stories, 1 new' }).click()
  const tile = theirs.getByRole('button', { name: 'Ann Lee' })
  // The first round turns the ring from fresh to seen; the second shows that a seen story can be
  // opened again. Ann's count further down still says one view, since both came from the same
  // person.
  for (const ring of ['fresh', 'seen']) {
    await tile.locator(`[data-ring="${ring}"]`).waitFor()
    await tile.click()
    await front(theirs, 'story/[author]').getByText('On the ridge').waitFor()
    await front(theirs, 'story/[author]').locator('i').waitFor()
    await theirs.keyboard.press('Escape')
    await front(theirs, '(tabs)/chats').waitFor()
  }
  expect(await rings(theirs)).toEqual(['none', 'seen', 'none', 'seen'])
  await mine.getByRole('button', { name: 'My story' }).click()
  await front(mine, 'story/[author]').getByText('Views: 1').waitFor()
  await mine.getByRole('button', { name: 'Delete story' }).click()
  await mine.getByRole('dialog').getByRole('button', { name: 'Delete story' }).click()
  await front(mine, '(tabs)/chats').waitFor()
  expect(await good(ann.db.from('stories').select('id'))).toEqual([])
  for (const page of [mine, theirs]) {
    expect(page.errors).toEqual([])
    await page.context().close()
  }
})

test('a late picture has its full time, and nothing passes unseen', async () => {
  const page = await openOnline(server, ann, { path: '/chats' })
  for (let n = 0; n < 2; n++) {
    const add = () => page.getByRole('button', { name: 'Add a story' }).first().click()
    const composer = await pickPhoto(page, add, 400, 300)
    await composer.getByRole('button', { name: 'Publish' }).click()
    await composer.waitFor({ state: 'hidden' })
  }
  await page.context().close()

  const theirs = await openOnline(server, bob, { path: '/chats' })
  await theirs.context().route(/object\/sign\/stories/, async route => {
    // Delays the pictures themselves, which are fetched with GET; other requests to the same
    // address, such as the one that asks for a signed link, go on at once.
    await new Promise(done => setTimeout(done, route.request().method() === 'GET' ? 3000 : 0))
    await route.continue().catch(() => {})
  })
  // Counts the views of all stories, so the zero expected below relies on none being left from the
  // first test.
  const seen = () =>
    server.own(query => query('select count(*)::int as n from app.story_views')).then(([row]) => row!.n)
  await theirs.getByRole('button', { name: 'Stories, 2 new' }).click()
  await theirs.getByRole('button', { name: 'Ann Lee' }).click()
  const viewer = front(theirs, 'story/[author]')
  await viewer.getByText('Gone in').waitFor()
  // Not awaited here: the page measures on while the next lines check that a picture still on its
  // way has not been counted as seen.
  const shown = theirs.evaluate(async () => {
    const comes = async (selector: string) => {
      while (!document.querySelector(selector)) await new Promise(requestAnimationFrame)
      return performance.now()
    }
    // The left operand is finished first, so this waits for the `i`, then for `data-full`, and
    // gives the milliseconds between them. The three seconds of loading must not eat into that
    // time.
    return -(await comes('main i')) + (await comes('main [data-full]'))
  })
  expect(await seen()).toBe(0)
  expect(await shown).toBeGreaterThan(4800)
  // Held, it stays, and so it does when the hold ends elsewhere.
  const { width, height } = theirs.viewportSize()!
  await theirs.mouse.move(width / 4, height / 2)
  await theirs.mouse.down()
  await viewer.locator('[data-rests]').waitFor()
  await theirs.mouse.up()
  await viewer.locator('i:not([data-rests])').waitFor()
  expect(await viewer.locator('[data-full]').count()).toBe(1)
  // Nobody presses anything more: the second story runs out and the viewer closes by itself, after
  // which both are counted as seen.
  await front(theirs, '(tabs)/chats').waitFor()
  expect(await seen()).toBe(2)
  await theirs.context().close()
})

test('a publication without an answer can be cancelled, and is taken back', async () => {
  const page = await openOnline(server, ann, { path: '/chats' })
  // Asks through ann's client in the test, not through the page, so it still gets an answer while
  // the page is offline.
  const mine = async () => (await good(ann.db.from('stories').select('id'))).length
  const before = await mine()
  const add = () => page.getByRole('button', { name: 'Add a story' }).first().click()
  const composer = await pickPhoto(page, add, 400, 300)
  await page.route(/rest\/v1\/stories/, async route => {
    // The request first reaches the server, which stores the story, and then the answer is
    // withheld. With the connection cut before this line there would be nothing to take back.
    await route.fetch()
    await page.context().setOffline(true)
    await route.abort('internetdisconnected')
  })
  await composer.getByRole('button', { name: 'Publish' }).click()
  await composer.getByRole('button', { name: 'Cancel' }).click()
  await composer.waitFor({ state: 'hidden' })
  // The story does exist at this point, although the page has never been told so.
  expect(await mine()).toBe(before + 1)
  // The handler goes before the connection returns; otherwise it would catch the request that
  // takes the story back and cut the page off once more.
  await page.unroute(/rest\/v1\/stories/)
  await page.context().setOffline(false)
  await expect.poll(mine).toBe(before)
  await page.context().close()
})
