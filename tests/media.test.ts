/*
 * Drives the chat in browser pages and checks how photos, films and files get from one person to
 * another. Most tests share one server, two people and their chat, made once before the first
 * test; after each test the pages are closed and the messages deleted, so counts start from an
 * empty chat. Files are dropped on the sender's page, and the outcome is read from the receiver's
 * page, from the database or from both. Failures and delays are planned on the server before the
 * upload they are to hit. The film test starts a server of its own because it restarts it, and the
 * demo and camera tests open the app without any of these servers.
 */
import { createHash, randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, closePages, openApp } from './support/app'
import { restingPlace } from './support/calm'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'
import { coloured, dropFiles, seenIn } from './support/pictures'

/**
 * The film test puts its counter here in one evaluate call and reads it in a later one; the page's
 * window is what lasts between the two.
 */
declare global {
  interface Window {
    /** What has gone over the line. */
    line: { bytes: number }
  }
}

/**
 * Filled in beforeAll, so they can be used inside tests and hooks but not while the file is being
 * loaded.
 */
let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  await server.limit('uploads', 1000)
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  // Needs Bob's id, so it has to wait until both have joined.
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

// Queries on message_attachments further down name no chat or message, so they too count on
// nothing being left from an earlier test. Failures planned with more times than a test uses up
// are lifted here as well.
afterEach(async () => {
  server.heal()
  await closePages()
  await server.own(query => query('delete from messages'))
})

/**
 * Waits for the writing field, so a test can drop files as soon as it has the page.
 */
async function open(person: Somebody) {
  const page = await openOnline(server, person, { path: `/chat/${chat}` })
  await writingIn(page).waitFor()
  return page
}

/**
 * The numbers seen in the pictures of one message, in the order they stand there. Messages count
 * from 0.
 */
const numbers = async (page: Page, message: number) =>
  (await seenIn(page, message)).map(({ number }) => number)
/**
 * Exact, because "Photo 1" would otherwise also match "Photo 10", "Photo 11" and "Photo 12".
 */
const tile = (page: Page, place: number) => page.getByRole('button', { name: `Photo ${place}`, exact: true })
const send = (page: Page) => page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true })

// Photo 12 is dragged to the front, which makes the order 12, 1, 2 and so on to 11. The first nine
// fill one album and the remaining three the next.
test('twelve photos arrive as two albums, in the order they were put in', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await dropFiles(mine, await coloured(mine, 12))
  // The mouse works with places in the window, so the tile must be in view before it is measured.
  await tile(mine, 12).scrollIntoViewIfNeeded()
  const last = await restingPlace(tile(mine, 12))
  // Tile 9 only gives a column and a height to aim from. Were it at y 400 and 120 high, the
  // pointer would go to 400 - 120 - 30 = 250.
  const third = await restingPlace(tile(mine, 9))
  await mine.mouse.move(last.x + 20, last.y + 20)
  await mine.mouse.down()
  // Held at the upper edge, where the grid scrolls.
  await mine.mouse.move(third.x + 20, third.y - third.height - 30, { steps: 8 })
  // Tiles are named by place, so the lifted one is called "Photo 1" once it has reached the front.
  // Letting go sooner would drop it somewhere on the way.
  await tile(mine, 1).and(mine.locator('[class*=lifted] *')).waitFor()
  await mine.mouse.up()
  // A click right after a drag belongs to that.
  await mine.waitForTimeout(450)
  // A plain click must open the editor again after a drag; Cancel then leaves photo and order as
  // they were.
  await tile(mine, 3).click()
  await mine.getByRole('dialog', { name: 'Edit photo' }).getByText('Cancel').click()
  await mine.getByPlaceholder('Caption…').fill('Trip')
  await mine.keyboard.press('Enter')
  // The numbers below are read once, without polling, so both albums have to be there first.
  await expect.poll(() => theirs.locator('article').count()).toBe(2)
  expect(await numbers(theirs, 0)).toEqual([12, 1, 2, 3, 4, 5, 6, 7, 8])
  expect(await numbers(theirs, 1)).toEqual([9, 10, 11])
  expect(await theirs.locator('article').first().innerText()).toContain('Trip')
})

// Four files go in at one drop and make three messages: one each for the two whose content is mere
// text, and one album with the two real pictures.
test('a photo arrives upright, small and on white, and what only its name calls a photo or film as a file', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  const [photo] = await coloured(mine, 1, 4000, 3000)
  const bytes = Buffer.from(photo!.base64, 'base64')
  // A phone held upright notes in the file that it is to be turned.
  const turned = Buffer.from(
    'ffe1002245786966000049492a00080000000100120103000100000006000000000000000000',
    'hex',
  )
  // A JPEG must begin with its two-byte start marker, so the note about turning goes in right
  // behind that and the rest follows unchanged.
  const sideways = Buffer.concat([bytes.subarray(0, 2), turned, bytes.subarray(2)]).toString('base64')
  // Only a red square in the middle is painted; the corners stay transparent, which is what the
  // check for white needs. A canvas gives a PNG by default, and the part after the comma is its
  // base64.
  const clear = await mine.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 200 })
    const context = canvas.getContext('2d')!
    context.fillStyle = '#f00'
    context.fillRect(100, 50, 100, 100)
    return canvas.toDataURL().split(',')[1]!
  })
  const heic = { name: 'raw.heic', type: 'image/heic', base64: btoa('no browser shows this') }
  const png = { name: 'clear.png', type: 'image/png', base64: clear }
  const noFilm = { name: 'trip.mp4', type: 'video/mp4', base64: btoa('an export that broke off') }
  await dropFiles(mine, [heic, noFilm, { ...photo!, base64: sideways }, png])
  await send(mine).click()
  for (const { name } of [heic, noFilm]) await theirs.getByRole('article').getByText(name).waitFor()
  await expect.poll(() => theirs.locator('article').count()).toBe(3)
  await expect.poll(() => theirs.locator('article').nth(2).locator('img').count()).toBe(2)
  const [upright, onWhite] = await seenIn(theirs, 2)
  // Files keep a name and photos have none here, so this finds only the album's two, with the
  // turned photo first.
  const stored = 'select width, height from message_attachments where file_name is null order by position'
  // 4000 × 3000 turned upright is 3000 × 4000, and scaled by 0.4 that gives 1200 × 1600.
  expect((await server.own(query => query(stored)))[0]).toEqual({ width: 1200, height: 1600 })
  expect(upright!.height / upright!.width).toBeCloseTo(4 / 3)
  // Above 250 rather than exactly 255, which leaves room for small losses when the picture is
  // compressed.
  expect(onWhite!.corner.every(part => part > 250)).toBe(true)
})

test('a photo that was opened on its way can be drawn on and saved after it has arrived', async () => {
  const page = await open(ann)
  const files = '**/storage/v1/object/attachments/**'
  // A handler that neither answers nor passes the request on leaves it hanging, so the photos stay
  // on their way while one is opened.
  await page.route(files, () => {})
  await dropFiles(page, await coloured(page, 2))
  await send(page).click()
  await page.locator('article').getByRole('button', { name: 'Photo' }).last().click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const editor = page.getByRole('dialog', { name: 'Edit photo' })
  await editor.getByRole('radio', { name: 'Draw' }).click()
  // The addresses of the local pictures are noted while they are still shown; after arrival the
  // page may have replaced them.
  const drafts = await page.evaluate(() =>
    [...document.querySelectorAll('article img, [role=region] img')].map(
      each => (each as HTMLImageElement).src,
    ),
  )
  await page.unroute(files)
  // Both rows must exist and the veils be gone before the local pictures are revoked, or the test
  // would break an upload instead of the editor.
  const sent = () => server.own(query => query('select storage_path from message_attachments'))
  await expect.poll(async () => (await sent()).length).toBe(2)
  await expect.poll(() => page.locator('[class*=veil]').count()).toBe(0)
  // What the chat itself does half a minute later.
  await page.evaluate(drafts => drafts.forEach(URL.revokeObjectURL), drafts)

  // The stroke runs from a quarter to the middle of the box: in one of 800 × 600 at the origin,
  // from 200, 150 to 400, 300.
  const { x, y, width, height } = await restingPlace(page.locator('[class*=stage] > [class*=box]'))
  await page.mouse.move(x + width / 4, y + height / 4)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + height / 2, { steps: 8 })
  await page.mouse.up()
  await editor.getByRole('button', { name: /^(Save|Send)$/ }).click()
  await page.getByText('Photo updated').waitFor()
  // Listening starts before the click, as a quick download could otherwise begin unheard.
  const saved = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save to gallery' }).click()
  await saved
})

test('photos whose answer was lost are there once, and failed ones go out again', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  // The server does the work but its answer never arrives, so the sender has to find out that the
  // album is already there instead of adding another.
  server.fail({ on: 'rpc/send_album', times: 1, loseAnswer: true })
  await dropFiles(mine, await coloured(mine, 3))
  await send(mine).click()
  const counts = () => Promise.all([mine, theirs].map(page => page.locator('article').count()))
  await expect.poll(counts).toEqual([1, 1])
  // After a reload the sender's count comes from what was stored, not from what the page
  // remembered.
  await mine.reload()
  await expect.poll(counts).toEqual([1, 1])

  // Just one upload fails, yet the whole album of five counts as not sent.
  server.fail({ on: 'POST /sb/storage/v1/object/attachments', times: 1, answer: { status: 500, json: {} } })
  await dropFiles(mine, await coloured(mine, 5))
  await send(mine).click()
  await mine.getByText('not sent').click({ button: 'right' })
  // The second count is Bob's: he still has only the first album and sees no part of the failed
  // one.
  expect((await counts())[1]).toBe(1)
  await mine.getByRole('button', { name: 'Send again' }).click()
  await expect.poll(counts).toEqual([2, 2])
  expect(await numbers(theirs, 1)).toEqual([1, 2, 3, 4, 5])
})

// An album and two files are cut off by a reload while their uploads are held up; each must then
// be found as not sent and go out when asked.
test('what was on its way when the page was closed waits there, to be sent again', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  // Uploads take one of two ways, and both are held for five seconds. The reload comes half a
  // second after the last file shows up, well within that.
  server.fail({ on: 'POST /sb/storage/v1/object/attachments', times: 9, delayMs: 5000 })
  server.fail({ on: 'POST /v1/uploads', times: 9, delayMs: 5000 })
  await dropFiles(mine, await coloured(mine, 3))
  await mine.getByPlaceholder('Caption…').fill('Trip')
  await mine.keyboard.press('Enter')
  const notes = (name: string, text: string) => ({ name, type: 'text/plain', base64: btoa(text) })
  await dropFiles(mine, [notes('long.txt', 'x'.repeat(2e6)), notes('short.txt', 'x')])
  await mine.getByText('short.txt').waitFor()
  await mine.waitForTimeout(500)
  await mine.reload()
  // Lifted only after the reload, and before anything is sent again, so that the new attempts meet
  // no delay.
  server.heal()
  for (const name of ['Trip', 'long.txt', 'short.txt']) {
    const message = mine.locator('article', { hasText: name })
    await message.getByText('not sent').first().click({ button: 'right' })
    await mine.getByRole('button', { name: 'Send again' }).click()
    await theirs.getByText(name).first().waitFor()
  }
  expect(await numbers(theirs, 0)).toEqual([1, 2, 3])
  // A second reload shows that what went out is no longer kept as waiting.
  await mine.reload()
  await mine.getByText('short.txt').first().waitFor()
  expect(await mine.getByText('not sent').count()).toBe(0)
})

test('a film goes on where it stopped when the server is gone for a while', async () => {
  const own = await startTestServer()
  const eve = await own.join('evelyn')
  const saved = await good(eve.db.rpc('saved_chat'))
  const page = await openOnline(own, eve, { path: `/chat/${saved}` })
  // Has to be in place before the film is chosen, since only requests sent after this are counted.
  await page.evaluate(() => {
    const line = { bytes: 0 }
    window.line = line
    const { send } = XMLHttpRequest.prototype
    // A plain function, not an arrow, because "this" must be the request being sent.
    XMLHttpRequest.prototype.send = function (body) {
      let before = 0
      this.upload.addEventListener('progress', ({ loaded }) => {
        // Progress reports a running total for each request, so only the growth is added: 100, 250
        // and 400 count as 100 + 150 + 150. What is sent twice is counted twice.
        line.bytes += loaded - before
        before = loaded
      })
      return send.call(this, body)
    }
  })
  // It begins like an MP4, so that it passes for a film; the random rest makes any lost, repeated
  // or misplaced piece show in the hash.
  const bytes = Buffer.concat([Buffer.from('\0\0\0\x18ftypmp42'), randomBytes(40_000_000)])
  // Slows each piece down, so that the restart falls in the middle of the transfer.
  own.fail({ on: 'PUT /v1/uploads', delayMs: 150 })
  await page.getByRole('button', { name: 'Attach' }).click()
  const [dialog] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('dialog').getByRole('button', { name: 'Choose photos' }).click(),
  ])
  await dialog.setFiles({ name: 'film.mp4', mimeType: 'video/mp4', buffer: bytes })
  await send(page).click()
  const look = async (sql: string) => (await own.own(query => query(sql)))[0]
  // Of 40 million bytes more than 12 million must have arrived; the short interval below notices
  // this before the rest is through.
  const arrived = 'select 1 from app.service_files where arrived > 12e6'
  await expect.poll(() => look(arrived), { interval: 20 }).toBeTruthy()
  await own.restart(3000)
  // SQL counts characters from 1, so this skips four and takes the next 36, which is the name of
  // the file on the server's disk.
  const sent =
    "select substr(storage_path, 5, 36) as id from message_attachments where mime_type = 'video/mp4'"
  await expect.poll(() => look(sent), { timeout: 40_000 }).toBeTruthy()
  const sha = (all: Buffer) => createHash('sha256').update(all).digest('hex')
  const { id } = (await look(sent))!
  expect(sha(await readFile(`${own.copy.files}/${id}`))).toBe(sha(bytes))
  // The limit is about 52 million: the film's 40 million and 12 million to spare. Starting from
  // zero would send the 12 million that had arrived once more and use that up.
  expect(await page.evaluate(() => window.line.bytes)).toBeLessThan(bytes.length * 1.3)
  await own.close()
})

async function openDemo() {
  const page = await openApp({ path: '/chats', width: 600 })
  await page.getByText('Айгерим Омарова').click()
  await writingIn(page).waitFor()
  return page
}

test('what was sent in the demo is there after a reload, and files open nowhere else', async () => {
  const page = await openDemo()
  // The demo chat may hold messages already, so later counts and places are taken from here.
  const before = await page.locator('article').count()
  const notes = { name: 'notes.txt', type: 'text/plain', base64: btoa('notes') }
  await dropFiles(page, [notes, ...(await coloured(page, 2))])
  await send(page).click()
  // Three files make two messages, the text file and an album of two photos.
  await expect.poll(() => page.locator('article').count()).toBe(before + 2)
  // What is still on its way would be lost.
  await page.getByRole('article').getByText(' · TXT').waitFor()
  await expect.poll(() => page.locator('[class*=veil]').count()).toBe(0)
  await page.reload()
  await page.getByText('notes.txt').waitFor()
  // Whichever was quicker stands first.
  const places = [await numbers(page, before), await numbers(page, before + 1)]
  expect(places).toContainEqual([1, 2])

  await page.goto(page.url().replace(/\/chat.*/, '/settings'))
  const isLeftToBrowser = () =>
    page.evaluate(() => {
      const dataTransfer = new DataTransfer()
      dataTransfer.items.add(new File(['x'], 'x.txt'))
      // Gives false when a listener has called preventDefault, and true when the drop is left to
      // the browser. That works only because the event is cancelable.
      return document.body.dispatchEvent(
        new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }),
      )
    })
  // It would open the file in the app's place.
  await expect.poll(isLeftToBrowser).toBe(false)
})

async function openCamera(page: Page) {
  await page.getByRole('button', { name: 'Attach', exact: true }).click()
  await page.getByRole('tab', { name: 'Camera' }).click()
}

// First the camera is missing, then it is there, and a photo and a film join the same selection.
test('a photo and a film are taken with the camera, and the person learns when there is none', async () => {
  const page = await openDemo()
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('', 'NotFoundError')
    }
  })
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('None', 'NotFoundError')
    }
  })
  await openCamera(page)
  await page.getByText('Camera unavailable').waitFor()
  await page.keyboard.press('Escape')
  await page.evaluate(() => Reflect.deleteProperty(navigator.mediaDevices, 'getUserMedia'))
  await page.context().grantPermissions(['camera', 'microphone'])
  const camera = page.getByRole('dialog', { name: 'Photo' })
  await openCamera(page)
  // The width is 0 until the stream delivers a picture; a photo taken before that would have no
  // size.
  await expect
    .poll(() => camera.locator('video').evaluate((film: HTMLVideoElement) => film.videoWidth))
    .toBeGreaterThan(0)
  await camera.getByRole('button', { name: 'Photo' }).click()
  await camera.getByRole('button', { name: 'Done' }).click()
  await page.getByText('1 of 10').waitFor()
  await page.keyboard.press('Escape')
  await openCamera(page)
  await camera.getByRole('radio', { name: 'Video' }).click()
  await camera.getByRole('button', { name: 'Video' }).click()
  // Lets a second of film be recorded before the same button stops it.
  await camera.getByText('0:01').waitFor()
  await camera.getByRole('button', { name: 'Video' }).click()
  await camera.getByRole('button', { name: 'Done' }).click()
  await page.getByText('2 of 10').waitFor()
  // Photos and films are numbered together: the photo keeps place 1 and the film is "Video 2".
  expect(await tile(page, 1).count()).toBe(1)
  await page.getByRole('button', { name: 'Video 2' }).waitFor()
})

test.each([
  ['says so', true],
  ['says nothing until a film begins', false],
])('a camera that is unplugged closes with words, when the browser %s', async (_, told) => {
  const page = await openDemo()
  await page.context().grantPermissions(['camera', 'microphone'])
  await openCamera(page)
  const camera = page.getByRole('dialog', { name: 'Photo' })
  await camera.getByRole('radio', { name: 'Video' }).click()
  await camera.locator('video').evaluate((film: HTMLVideoElement, told) => {
    for (const track of (film.srcObject as MediaStream).getTracks()) {
      // Stopping a track from code fires no "ended" event, so it is sent by hand for the browser
      // that tells. In the other case the page has no sign yet.
      track.stop()
      if (told) track.dispatchEvent(new Event('ended'))
    }
  }, told)
  // Without that event the loss comes to light only when a film is to begin.
  if (!told) await camera.getByRole('button', { name: 'Video' }).click()
  await page.getByText('Camera unavailable').waitFor()
})
