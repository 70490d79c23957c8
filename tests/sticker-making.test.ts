/*
 * Takes pictures and sounds through the sticker studio on one person's page and checks what is
 * stored and what reaches the other. Helpers open the panel, answer the file chooser, then save
 * and send; `received` finds the new message in the database and fetches the stored file, so tests
 * can compare pixels and not just what the page says. All tests share one backend, one chat and
 * the set of files already seen. Their order matters: the microphone test uses a sticker left by
 * earlier ones, and the last test deletes the chat.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { good, type Somebody } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { dialogsGone, newPerson } from './support/app'
import { restingPlace } from './support/calm'
import { heardAt, listenTo } from './support/heard'
import { wav } from './support/microphone'
import { openOnline, sessionOf } from './support/online'

const open = (person: Somebody, look = {}) => openOnline(server, person, { path: `/chat/${chat}`, ...look })
/**
 * `exact` is needed: without it a name matches as a part, and “Stickers” would also find “My
 * stickers”.
 */
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })
const button = (page: Page | Locator, name: string) => page.getByRole('button', { name, exact: true })

async function openMine(page: Page) {
  await page.getByRole('main').getByRole('button', { name: 'Stickers' }).last().click()
  await tab(page, 'Stickers').click()
  await tab(page, 'My stickers').click()
}

type File = { name: string; mimeType: string; buffer: Buffer }
async function pick(page: Page, press: Locator, files: File[] | string[]) {
  // The wait is set up before the click, since the chooser may open while the click is still being
  // carried out.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press.click()])
  await chooser.setFiles(files)
}

const plain = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 3, background } })
/** A red square in the middle of a blue ground. */
async function photo(name = 'cat.png'): Promise<File> {
  const middle = await plain(500, 500, '#d03020').png().toBuffer()
  // The square lies in the centre, as `composite` does by default: from 350 to 850 across and from
  // 200 to 700 down.
  const buffer = await plain(1200, 900, '#3060a0')
    .composite([{ input: middle }])
    .png()
    .toBuffer()
  return { name, mimeType: 'image/png', buffer }
}

/**
 * The editor and the sheet that follows are dialogs of the same name, so a text found in just one
 * of them tells them apart.
 */
const editorIn = (page: Page) => page.getByRole('dialog', { name: 'New sticker' }).filter({ hasText: 'Fit' })
const sheetIn = (page: Page) =>
  page.getByRole('dialog', { name: 'New sticker' }).filter({ hasText: 'Save to' })

/** Makes a sticker of what the editor holds, and sends it. */
async function saveAndSend(page: Page) {
  await button(editorIn(page), 'Done').click()
  await button(sheetIn(page), 'Save').click()
  // The panel is pressed after the sheet has gone. The first 🙂 is taken to be the new sticker, so
  // this relies on new ones standing in front.
  await sheetIn(page).waitFor({ state: 'detached' })
  await button(page, '🙂').first().click()
}

/**
 * Shared by the tests of this file, so that a sticker which one test has received is not handed to
 * the next.
 */
const seen = new Set<string>()
/** The next sticker that comes to this person, as it is stored. */
async function received({ db }: Somebody) {
  // The file name is the message body without its first two characters. The query asks for no
  // order, so each call of `received` counts on a single sticker being new.
  const next = async () => {
    const all: { body: string }[] = await good(
      db.from('messages').select('body').eq('message_type', 'sticker'),
    )
    return all.map(({ body }) => body.slice(2)).find(file => !seen.has(file))
  }
  await expect.poll(next).toBeTruthy()
  const file = (await next())!
  // Marked after both lookups; marked earlier, the second would no longer find it.
  seen.add(file)
  return load(file)
}
/**
 * The address is a public one, so ann's client serves whoever received the sticker.
 */
const load = async (file: string) => {
  const { data } = ann.db.storage.from('stickers').getPublicUrl(file)
  return Buffer.from(await (await fetch(data.publicUrl)).arrayBuffer())
}

/**
 * The side of a stored sticker, and the size to which `alike` brings both pictures.
 */
const SIDE = 512
type Colour = (r: number, g: number, b: number, a: number) => boolean

/** Whether each pixel of that colour in one picture has one near it in the other. */
async function alike(one: Buffer, other: Buffer, colour: Colour, near = 4) {
  const [a, b] = (await Promise.all(
    [one, other].map(async picture => {
      // After this an index means the same place in both pictures: x 10, y 2 is pixel 2 × 512 + 10
      // = 1034, whose four bytes start at 4136. `ensureAlpha` gives a picture without transparency
      // its fourth byte, on which this step relies.
      const { data } = await sharp(picture)
        .resize(SIDE, SIDE)
        .ensureAlpha()
        .raw()
        .toBuffer({ resolveWithObject: true })
      return Array.from({ length: SIDE * SIDE }, (_, at) =>
        colour(data[4 * at]!, data[4 * at + 1]!, data[4 * at + 2]!, data[4 * at + 3]!),
      )
    }),
  )) as [boolean[], boolean[]]
  const lacks = (from: boolean[], to: boolean[]) =>
    from.some((is, at) => {
      // Looks through a square around the pixel, 9 by 9 when `near` is 4. An index before or after
      // the array reads as undefined and counts as no match.
      if (!is) return false
      for (let y = -near; y <= near; y++)
        for (let x = -near; x <= near; x++) if (to[at + y * SIDE + x]) return false
      return true
    })
  // Asked both ways, so that neither picture may have a patch the other lacks. The first condition
  // keeps two pictures without the colour from passing as alike.
  return a.some(Boolean) && !lacks(a, b) && !lacks(b, a)
}

test('a sticker is what its editor showed', async () => {
  const page = await open(ann)
  await openMine(page)
  await pick(page, button(page, 'Make a sticker'), [await photo()])
  const editor = editorIn(page)
  await button(editor, 'Remove background').click()
  await button(editor, 'Restore background').waitFor()
  await button(editor, 'Text').click()
  await page.keyboard.type('Ёж 😀')
  await button(page.getByRole('dialog', { name: 'Text' }), 'Done').click()
  await button(editor, 'Delete').waitFor()

  const square = editor.getByRole('application')
  // Taken once the square has stopped moving, because every drag below counts from this corner.
  const box = await restingPlace(square)
  const drag = async (x: number, y: number, right: number, down: number) => {
    await page.mouse.move(box.x + x, box.y + y)
    await page.mouse.down()
    await page.mouse.move(box.x + x + right, box.y + y + down, { steps: 8 })
    await page.mouse.up()
  }
  await drag(180, 180, 24, -20)
  await button(editor, 'Larger').click()
  await button(editor, 'Eraser').click()
  // Thirty short strokes in five rows of six. The first starts at 140, 110; the last, n = 29, at
  // 140 + 5 × 22 = 250 and 110 + 4 × 15 = 170.
  for (let n = 0; n < 30; n++) await drag(140 + (n % 6) * 22, 110 + Math.floor(n / 6) * 15, 8, 6)
  await button(editor, 'Outline').click()
  // Taken before saving, while the editor is still there to be compared with.
  const shown = await square.screenshot()
  await saveAndSend(page)

  const sticker = await received(bob)
  const { format, width, height } = await sharp(sticker).metadata()
  expect([format, width, height]).toEqual(['webp', SIDE, SIDE])
  const corner = await sharp(sticker).extract({ left: 0, top: 0, width: 40, height: 40 }).raw().toBuffer()
  // Every fourth byte is the alpha, and all must be 0: in this corner the removed background has
  // left nothing behind.
  expect(corner.every((value, at) => at % 4 !== 3 || value === 0)).toBe(true)
  // The square's #d03020 is 208, 48, 32 and counts as red; the ground's #3060a0 is 48, 96, 160 and
  // fits none of the three. The margins leave room for lossy compression.
  const red: Colour = (r, g, b, a) => a > 200 && r > 170 && g < 90 && b < 90
  const black: Colour = (r, g, b, a) => a > 200 && r + g + b < 60
  const yellow: Colour = (r, g, b, a) => a > 200 && r > 220 && g > 170 && b < 90
  // Emoji are drawn by two programs, which shade their edges apart.
  for (const [colour, near] of [
    [red, 4],
    [black, 4],
    [yellow, 6],
  ] as const)
    expect(await alike(shown, sticker, colour, near)).toBe(true)
  expect(page.errors).toEqual([])
})

test('without its tools an untouched photo still becomes a sticker, and a changed one waits for them', async () => {
  const page = await open(ann)
  await openMine(page)
  const away = '**/sticker-tools/**'
  // Aborted requests look to the page like a server out of reach.
  await page.route(away, route => route.abort().catch(() => {}))
  const begin = async () => pick(page, button(page, 'Make a sticker'), [await photo()])
  await begin()
  await saveAndSend(page)
  expect((await sharp(await received(bob)).metadata()).width).toBe(SIDE)

  await begin()
  const editor = editorIn(page)
  await button(editor, 'Text').click()
  await page.keyboard.type('Кот')
  // Closes the text entry and leaves the editor open, whose own “Done” is pressed next.
  await page.keyboard.press('Escape')
  await button(editor, 'Done').click()
  await page.getByText('Can’t reach the sticker studio — check your connection.').waitFor()
  await page.keyboard.press('Escape')
  // The text is still there after the failure, so the same editor can be saved once the tools
  // answer again.
  await editor.getByText('Кот').last().waitFor()
  await page.unroute(away)
  await saveAndSend(page)
})

test('a batch leaves out what can’t become a sticker, and shows where the others are', async () => {
  const page = await open(ann)
  await openMine(page)
  await tab(page, 'New pack').click()
  await page.keyboard.type('Cats')
  await page.keyboard.press('Enter')
  await page.getByText('This pack is empty').waitFor()
  // Two of the five can't be read as pictures: the second holds plain words under a PNG name, the
  // fourth 31 MiB of zeros. That leaves the three counted below.
  const files = [
    await photo('1.png'),
    { name: '2.png', mimeType: 'image/png', buffer: Buffer.from('words') },
    await photo('3.png'),
    { name: '4.png', mimeType: 'image/png', buffer: Buffer.alloc(31 * 1024 * 1024) },
    await photo('5.png'),
  ]
  // Handed over as text, the large one would take a minute.
  const folder = mkdtempSync(join(tmpdir(), 'velmo-batch-'))
  const paths = files.map(({ name, buffer }) => {
    writeFileSync(join(folder, name), buffer)
    return join(folder, name)
  })
  await pick(page, button(page, 'Make a sticker'), paths)
  await button(page, 'Save all (5)').click()
  await page.getByText('Saved 3 of 5').waitFor()
  // Removed after the batch has reported its end, since the files were handed over as paths and
  // are read from here.
  rmSync(folder, { recursive: true })
  await page.keyboard.press('Escape')
  // The pack was empty before, so the count holds the stickers of this batch and no others.
  await expect.poll(() => button(page, '🙂').count()).toBe(3)
  expect(await tab(page, 'Cats').getAttribute('aria-selected')).toBe('true')
})

const tone = (pitch: number): File => ({
  name: 'tone.wav',
  mimeType: 'audio/wav',
  buffer: wav([[pitch, 12]]),
})
const soundSheet = (page: Page) => page.getByRole('dialog', { name: 'Sticker sound' })

/**
 * Gives the open sheet a tone of 12 seconds and moves the chosen piece. A drag by 0.3 of the bar
 * moves the start by 0.3 × 12 = 3.6 s, and a piece of 5 seconds then ends at 8.6 s. What counts is
 * the distance, not the 20 pixels at which the bar is gripped.
 */
async function chooseSound(page: Page, pitch: number) {
  const sheet = soundSheet(page)
  await pick(page, button(sheet, 'From file'), [tone(pitch)])
  const piece = sheet.getByRole('slider').first()
  const bar = await restingPlace(piece.locator('../..'))
  await page.mouse.move(bar.x + 20, bar.y + 20)
  await page.mouse.down()
  await page.mouse.move(bar.x + 20 + 0.3 * bar.width, bar.y + 20, { steps: 5 })
  await page.mouse.up()
  await expect.poll(() => piece.getAttribute('aria-valuetext')).toBe('3.6 s – 8.6 s · 5.0 s')
  await sheet.getByText('3.6 s – 8.6 s · 5.0 s').waitFor()
  await button(sheet, 'Done').click()
  await sheet.waitFor({ state: 'detached' })
}

test('a sticker is heard where it was sent, with the sound that it had then', async () => {
  const page = await open(ann)
  await openMine(page)
  await pick(page, button(page, 'Make a sticker'), [await photo()])
  await button(editorIn(page), 'Done').click()
  await sheetIn(page).getByRole('button', { name: 'Sound' }).click()
  await chooseSound(page, 440)
  await button(sheetIn(page), 'Save').click()
  await sheetIn(page).waitFor({ state: 'detached' })
  const sticker = button(page, '🙂').first()
  await expect.poll(() => sticker.getAttribute('aria-description')).toBe('Sticker with sound')
  await sticker.click()

  // Stored in bob's browser before his page opens, so that a sticker arriving there can sound
  // without a press.
  const byItself = { 'velmo.appearance': JSON.stringify({ stickerSound: true }) }
  const context = await newPerson({ storage: { ...sessionOf(bob), ...byItself } })
  await context.grantPermissions(['microphone'])
  await listenTo(context)
  const theirs = await open(bob, { context })
  // The address of whatever plays now, or an empty string when all is still. `window.media` has to
  // be set up by `listenTo` before the page opens.
  const played = () => theirs.evaluate(() => [...window.media].find(each => !each.paused)?.currentSrc ?? '')
  const all = theirs.getByRole('article').getByRole('button', { name: 'Sticker with sound' })
  const sent = all.last()
  await sent.waitFor()
  // Two more are sent further down, one with the new sound and one during a recording, hence
  // `before + 2` there.
  const before = await all.count()
  await sent.click()
  await expect.poll(played).toContain('/stickers/')
  const file = await played()
  const sound = Buffer.from(await (await fetch(file)).arrayBuffer())
  // Five seconds at 22,050 samples of two bytes make 220,500, and the WAV header adds 44.
  expect(sound.length).toBe(220_544)
  // Skips the header and 2000 samples at either end, so that a fade there can't lower the result.
  // `slice` copies the bytes to a buffer of its own, because an `Int16Array` can't begin at an odd
  // offset.
  const samples = new Int16Array(sound.buffer.slice(sound.byteOffset + 44 + 4000, sound.byteOffset + 216_544))
  const power = samples.reduce((sum, each) => sum + (each / 32_768) ** 2, 0) / samples.length
  // The root of the mean square, on a scale where 1 is full volume. Two digits mean that it may be
  // off by less than 0.005.
  expect(Math.sqrt(power)).toBeCloseTo(0.1, 2)
  await theirs.getByRole('article').getByRole('button', { name: 'Stop' }).click()
  expect(await played()).toBe('')

  await sticker.click({ button: 'right' })
  await button(page, 'Sound').click()
  await chooseSound(page, 660)
  await theirs.reload()
  await sent.click()
  // The sticker has a new sound by now, yet the message sent earlier still plays the file it was
  // sent with, even after a reload.
  await expect.poll(played).toBe(file)
  await theirs.getByRole('article').getByRole('button', { name: 'Stop' }).click()
  await expect.poll(played).toBe('')
  await sticker.click()
  // Nothing was pressed on bob's page: the new message starts by itself, and the next line sees
  // that its file is another one.
  await expect.poll(played).toContain('/stickers/')
  expect(await played()).not.toBe(file)

  await theirs.getByRole('article').getByRole('button', { name: 'Stop' }).click()
  await theirs.getByRole('main').getByRole('button', { name: 'Voice message' }).click()
  await theirs.getByRole('timer', { name: 'Recording' }).waitFor()
  await sticker.click()
  // Waits until the sticker has arrived, so that the silence checked below is not just that of a
  // message still on its way.
  await expect.poll(() => all.count()).toBe(before + 2)
  await theirs.getByRole('article').getByRole('button', { name: 'Listen' }).last().click()
  await theirs.getByText('Not now: a call, a recording').waitFor()
  expect(await played()).toBe('')
  expect([...page.errors, ...theirs.errors]).toEqual([])
})

test('Escape lets go of the microphone', async () => {
  const context = await newPerson({ storage: sessionOf(ann) })
  await context.grantPermissions(['microphone'])
  await listenTo(context)
  await context.addInitScript(() => {
    const { mediaDevices } = navigator
    // Bound to its object, as the browser refuses the call otherwise. The wrapper keeps the first
    // track where the test can read its state.
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    mediaDevices.getUserMedia = async wish => {
      const stream = await open(wish)
      Object.assign(window, { track: stream.getTracks()[0] })
      return stream
    }
  })
  const page = await open(ann, { context })
  const track = () => page.evaluate(() => (window as { track?: MediaStreamTrack }).track?.readyState)
  await openMine(page)
  const sticker = button(page, '🙂').first()
  await sticker.click({ button: 'right' })
  await button(page, 'Sound').click()
  await button(soundSheet(page), 'Record').click()
  // A running count shows that the recording has begun, so the track is looked at while it is in
  // use.
  await soundSheet(page)
    .getByText(/Stop · [1-4]/)
    .waitFor()
  expect(await track()).toBe('live')
  await page.keyboard.press('Escape')
  await expect.poll(track).toBe('ended')
  await soundSheet(page).waitFor({ state: 'detached' })
  // It would be silent during a recording.
  await sticker.click({ button: 'right' })
  await expect.poll(() => heardAt(page)).toBeGreaterThan(0)
  expect(page.errors).toEqual([])
})

test('“Save” makes the pack whose name was typed', async () => {
  const page = await open(bob)
  await openMine(page)
  await pick(page, button(page, 'Make a sticker'), [await photo()])
  await button(editorIn(page), 'Done').click()
  await button(sheetIn(page), 'New pack').click()
  await page.keyboard.type('Herons')
  // The typed name was not confirmed with Enter, so “Save” has to create the pack before it stores
  // the sticker there.
  await button(sheetIn(page), 'Save').click()
  await sheetIn(page).waitFor({ state: 'detached' })
  await expect.poll(() => tab(page, 'Herons').getAttribute('aria-selected')).toBe('true')
  await button(page, '🙂').first().waitFor()
})

test('a batch goes on when its panel has closed, and says how it ended', async () => {
  const page = await open(ann)
  await openMine(page)
  // Holds each request back for 800 ms, so that the batch is still at work when the chat goes.
  await page.route('**/sticker-tools/make', async route => {
    await page.waitForTimeout(800)
    await route.continue().catch(() => {})
  })
  await pick(page, button(page, 'Make a sticker'), [await photo('1.png'), await photo('2.png')])
  await button(page, 'Save all (2)').click()
  // Bob deletes the chat that ann has open, which takes her panel away with it. No test that needs
  // the chat can follow this one.
  await good(bob.db.rpc('delete_conversation', { p_conversation: chat }))
  await dialogsGone(page)
  await page.getByText('Saved 2 of 2').waitFor()
})
