/*
 * Tests photos from editing to saving by reading real pixels, file paths and requests. The first
 * test edits a local photo and measures the result, the second sends photos between two people and
 * redraws one, and the third leafs through 1003 scripted photos with a faked media host. `boxOf`
 * gives the place of the photo on the screen, `drag` works from it, and `resultAt` reads colours
 * at fractions of the result, so screen and file sizes need not agree.
 */
import { readFile } from 'node:fs/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Download, Locator, Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import type { ScriptedServer } from '../interface/src/lib/messenger/scripted/server'
import { good, startTestServer } from '../server/testing'
import { openApp } from './support/app'
import { openOnline } from './support/online'
import { reachIntoChat, writingIn } from './support/open-chat'
import { coloured, dropFiles, seenIn } from './support/pictures'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

type Spot = { x: number; y: number }

/** The hues of the result at these parts of its width and height, in degrees, and its size. */
const resultAt = (page: Page, spots: Spot[]) =>
  page.locator('img[data-result]').evaluate(async (image, spots) => {
    // The file behind the image is decoded anew, so the size and the pixels are those of the
    // result, not of its display on the page.
    const bitmap = await createImageBitmap(await (await fetch((image as HTMLImageElement).src)).blob())
    const { width, height } = bitmap
    const context = new OffscreenCanvas(width, height).getContext('2d')!
    context.drawImage(bitmap, 0, 0)
    // Spots must stay below 1, as a pixel at the full width or height lies outside the canvas.
    const hues = spots.map(({ x, y }) => {
      const [r, g, b] = context.getImageData(Math.round(x * width), Math.round(y * height), 1, 1).data
      const most = Math.max(r!, g!, b!)
      const span = most - Math.min(r!, g!, b!)
      // The strongest channel picks the sixth of the colour circle. Red 255, green 0, blue 128
      // gives -128 / 255, about -0.5; times 60 and turned positive that is 330. A grey pixel has
      // no span and yields NaN, which no expected hue accepts.
      const hue = most === r ? (g! - b!) / span : most === g ? 2 + (b! - r!) / span : 4 + (r! - g!) / span
      return Math.round((hue * 60 + 360) % 360)
    })
    return { width, height, hues }
  }, spots)

/**
 * The move is split into steps, so the page sees the pointer travel and not just arrive.
 */
const drag = async (page: Page, from: Spot, to: Spot, steps = 8) => {
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(to.x, to.y, { steps })
  await page.mouse.up()
}

/** Where the photo stands, once the tools of its mode have taken their room. */
async function boxOf(page: Page) {
  let box: Awaited<ReturnType<Locator['boundingBox']>> = null
  const stands = async () => {
    const before = box
    box = await page.locator('[class*=stage] > [class*=box]').boundingBox()
    return isDeepStrictEqual(box, before)
  }
  // The first measurement is compared with null and cannot pass, so at least two in a row, 200 ms
  // apart, must agree.
  await expect.poll(stands, { interval: 200 }).toBe(true)
  return box!
}

test('an edited photo is cut from the photo itself, and a line stays where it was drawn', async () => {
  const page = await openApp({ path: '/workspace?panel=photos' })
  const edit = () => page.getByText('Edit 4000 × 3000').click()
  const editor = page.getByRole('dialog', { name: 'Edit photo' })
  const done = () => editor.getByRole('button', { name: 'Done' }).click()
  const cutRightHalf = async () => {
    await edit()
    await editor.getByRole('radio', { name: 'Crop' }).click()
    await editor.getByRole('button', { name: 'Rotate' }).click()
    const { x, y, width, height } = await boxOf(page)
    // Takes the left edge 2 px inside the box and moves it by half the width. The same 2 px at
    // both ends keep the distance exact.
    await drag(page, { x: x + 2, y: y + height / 2 }, { x: x + 2 + width / 2, y: y + height / 2 })
  }
  await cutRightHalf()
  await done()
  // Turned to the left, the last column comes to the top; the right half is the last row and half of the second.
  const spots = [0.05, 0.3, 0.55, 0.8].map(y => ({ x: 0.95, y }))
  const cut = await resultAt(page, [...spots, { x: 0.02, y: 0.05 }])
  // Turned, the photo is 3000 wide, and half of that is 1500. One pixel on the screen covers
  // several of the photo, so the dragged edge may be slightly off; the height was not touched and
  // must be exact.
  expect(Math.abs(cut.width - 1500)).toBeLessThanOrEqual(10)
  expect(cut.height).toBe(4000)
  // A hue that fits becomes `true` and one that doesn't stays a number, so a failure shows the
  // colour found. Differences do not wrap at 360: an expected 3 accepts 0 to 7, but not 359.
  const near = (hues: number[], expected: number[]) =>
    expect(hues.map((hue, i) => Math.abs(hue - expected[i]!) < 5 || hue)).toEqual(expected.map(() => true))
  near(cut.hues, [330, 300, 270, 240, 210])

  await cutRightHalf()
  await editor.getByRole('radio', { name: 'Draw' }).click()
  const shown = await boxOf(page)
  // The line runs from (0.2, 0.8) to (0.7, 0.3) of the shown photo.
  const [from, to] = [0.2, 0.7].map(part => ({
    x: shown.x + shown.width * part,
    y: shown.y + shown.height * (1 - part),
  }))
  await drag(page, from!, to!, 30)
  await done()
  // The earlier result was 4000 high, so a height of 1600 tells that the new one has replaced it.
  // No spots are needed to read the size.
  await expect.poll(async () => (await resultAt(page, [])).height).toBe(1600)
  // Halfway along the line: 0.2 and 0.7 average to 0.45, 0.8 and 0.3 to 0.55. Without the line
  // this point would show the photo's own hue there, 270.
  const middle = { x: 0.45, y: 0.55 }
  // The line is 6 px wide on the screen: with 3 px to either side it is still under the pointer.
  const px = 2 / shown.width
  const drawn = await resultAt(page, [
    middle,
    { x: middle.x - px, y: middle.y },
    { x: middle.x + px, y: middle.y },
  ])
  near(drawn.hues, [3, 3, 3])
  expect(page.errors).toEqual([])
})

test('what one draws on a sent photo the other sees at once, and the old file is gone', async () => {
  const server = await startTestServer()
  const [ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  const path = `/chat/${await good(ann.db.rpc('open_dm', { p_other: bob.id }))}`
  const [mine, theirs] = await Promise.all([ann, bob].map(person => openOnline(server, person, { path })))
  // Both chats must be ready first: Ann's to take the dropped files, Bob's to receive the change
  // while it is open.
  await Promise.all([mine!, theirs!].map(page => writingIn(page).waitFor()))
  await dropFiles(mine!, await coloured(mine!, 2, 800, 600))
  await mine!.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  // Reads the stored paths in the order of the album, so the second entry is the photo edited
  // below.
  const files = async () =>
    (
      await server.own(query =>
        query('select storage_path as path from message_attachments order by position'),
      )
    ).map(({ path }) => String(path))
  await expect.poll(async () => (await files()).length).toBe(2)
  const [first, old] = await files()
  await expect.poll(() => theirs!.locator('article img').count()).toBe(2)

  await mine!.locator('article').getByRole('button', { name: 'Photo' }).nth(1).click()
  await mine!.getByText('2 of 2').waitFor()
  const edit = mine!.getByRole('button', { name: 'Edit', exact: true })
  const editor = mine!.getByRole('dialog', { name: 'Edit photo' })
  await edit.click()
  const { x, y, width, height } = await boxOf(mine!)
  await editor.getByRole('radio', { name: 'Thick line' }).click()
  await editor.getByRole('radio', { name: 'Color 5' }).click()
  await drag(mine!, { x: x + width * 0.1, y: y + height / 2 }, { x: x + width * 0.9, y: y + height / 2 })

  // A stray key asks before the drawing is lost.
  await mine!.keyboard.press('Escape')
  await mine!.getByText('Leave without saving?').waitFor()
  // The second Escape dismisses only the question; the editor stays open with the line in it.
  await mine!.keyboard.press('Escape')

  // What was drawn outlives a server that can't be reached.
  server.fail({ on: 'rpc/replace_message_photo', times: 9, answer: { status: 500, json: {} } })
  await editor.getByRole('button', { name: 'Save' }).click()
  await mine!.getByText('Couldn’t edit the photo').waitFor()
  await mine!.keyboard.press('Escape')
  // Ends any failures still left of the nine, so that the next save gets through.
  server.heal()
  await edit.click()
  // Nothing is drawn again after reopening. The line that Bob sees below can come only from the
  // attempt that failed.
  await editor.getByRole('button', { name: 'Save' }).click()
  await mine!.getByText('Photo updated').waitFor()

  const BLUE = 8
  const numbers = async () => (await seenIn(theirs!, 0)).map(({ number }) => number)
  // Bob's page is never reloaded, so the new picture has to reach it by itself. The first photo
  // must still read as 1.
  await expect.poll(numbers).toEqual([1, BLUE])
  // The first photo keeps its path, while the edited one gets a new path and doesn't overwrite the
  // old file.
  expect(await files()).toEqual([first, expect.not.stringMatching(old!)])
  const left = () => server.own(query => query('select path from app.stored_files'))
  // The old file may be removed some time after the message has changed, so its record is polled
  // until it is gone.
  await expect.poll(async () => (await left()).some(({ path }) => path === old)).toBe(false)
  await server.close()
})

/** A hundred albums of ten, and one of three. */
function manyPhotos(server: ScriptedServer) {
  server.addPerson('anna', 'Anna Petrova')
  server.addChat({ id: 'c', members: ['demo-user', 'anna'] })
  const photo = (name: number) => ({
    kind: 'image' as const,
    mime: 'image/jpeg',
    url: `https://media.example/full/${name}`,
    path: `${name}`,
    previewUrl: `https://media.example/small/${name}`,
    previewPath: `small/${name}`,
  })
  for (let album = 0; album <= 100; album++) {
    // Names run on from 1: picture 9 of album 69 is 69 × 10 + 9 + 1 = 700, and the last album
    // holds 1001 to 1003.
    const attachments = Array.from({ length: album < 100 ? 10 : 3 }, (_, n) => photo(album * 10 + n + 1))
    // The albums are one second apart, which settles their order. Album 100 falls on 09:06:40, the
    // time in the file names checked at the end.
    const createdAt = new Date(2025, 2, 7, 9, 5 + Math.floor(album / 60), album % 60).toISOString()
    server.write('c', 'demo-user', '', { attachment: attachments[0], attachments, createdAt })
  }
}

test('of a thousand photos three are fetched, and one leafs, zooms and saves', async () => {
  const page = await openScripted(manyPhotos, { path: '/chat/c' })
  const fetched: number[] = []
  const [picture] = await coloured(page, 1)
  const body = Buffer.from(picture!.base64, 'base64')
  await page.route('https://media.example/**', route => {
    // The path begins with a slash, so the first part is empty and is skipped.
    const [, kind, name] = new URL(route.request().url()).pathname.split('/')
    if (kind === 'full') fetched.push(Number(name))
    const headers = { 'access-control-allow-origin': '*' }
    // One photo of the last album can't be had in full, which is why only two of its three are
    // saved.
    if (name === '1002' && kind === 'full') return route.fulfill({ status: 403, headers })
    return route.fulfill({ contentType: 'image/jpeg', headers, body })
  })
  await page.locator('[data-settled]').waitFor()
  await reachIntoChat(page)
  const loaded = () => page.evaluate(() => window.openChat.now().session.messages.length)
  // Message 69 can be addressed by its index only when all 101 are loaded. Each round must bring
  // more, so a stalled load fails the test and doesn't loop for ever.
  while ((await loaded()) < 101) {
    const before = await loaded()
    await page.evaluate(() => window.openChat.now().session.loadOlder())
    await expect.poll(loaded).toBeGreaterThan(before)
  }
  await page.evaluate(() => {
    const { id } = window.openChat.now().session.messages[69]!
    window.openChat.actions.onOpenAlbum!(id, 9)
  })
  await page.getByText('700 of 1003').waitFor()
  await page.waitForTimeout(500)
  // The open photo and its two neighbours. A plain `sort` compares as text, which agrees with the
  // order of numbers here because all have three digits.
  expect(fetched.sort()).toEqual([699, 700, 701])
  for (let n = 0; n < 3; n++) await page.keyboard.press('ArrowRight')
  await page.getByText('703 of 1003').waitFor()
  await page.waitForTimeout(500)

  const photo = page.locator('figure[aria-hidden=false] img')
  const spot = { x: 800, y: 300 }
  // Tells which point of the photo lies under the pointer, as fractions of its size. A zoom about
  // the pointer leaves these fractions as they were while the width grows.
  const under = async () => {
    const { x, y, width, height } = (await photo.boundingBox())!
    return { x: (spot.x - x) / width, y: (spot.y - y) / height, width }
  }
  await page.mouse.move(spot.x, spot.y)
  // The last turn of a leaf is slow.
  let left = Number.NaN
  const rests = async () => {
    const { x } = (await photo.boundingBox())!
    const still = x === left
    left = x
    return still
  }
  await expect.poll(rests, { interval: 300 }).toBe(true)
  const before = await under()
  for (let n = 0; n < 4; n++) await page.mouse.wheel(0, -60)
  await expect.poll(async () => (await under()).width).toBeGreaterThan(before.width * 2)
  // On its way the photo may lag behind.
  await page.waitForTimeout(500)
  const after = await under()
  for (const side of ['x', 'y'] as const)
    expect(Math.abs(after[side] - before[side]) * after.width).toBeLessThan(2)
  await page.keyboard.press('Escape')

  const saved: Download[] = []
  // Registered before the save begins, so that no download is missed.
  page.on('download', download => saved.push(download))
  await page.evaluate(() => {
    const { id } = window.openChat.now().session.messages.at(-1)!
    window.openChat.actions.onMore!(id)
  })
  await page.getByRole('button', { name: 'Save all (3)' }).click()
  await page.getByText('Saved 2 of 3').waitFor()
  // The number in brackets is the photo's place in the album, not a count of saved files: the
  // third keeps its (3) although the second failed.
  expect(saved.map(each => each.suggestedFilename())).toEqual([
    'Velmo 2025-03-07 09-06-40.jpg',
    'Velmo 2025-03-07 09-06-40 (3).jpg',
  ])
  for (const each of saved) expect((await readFile(await each.path())).equals(body)).toBe(true)
})
