/*
 * Uses the app as Bob while its connection fails in different ways, and checks that he can go on,
 * reads why something is missing, and loses nothing he wrote. The line is cut by loseLine, files
 * hang through holdFiles, and single tests refuse, slow down or spoil chosen requests. openChat
 * leaves "half a word" unsent in the field, which later checks use as the sign that nothing
 * touched it. The tests share one server and one chat, so messages of earlier tests are still
 * there in later ones.
 */
import { mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { good } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { closePages, dialogsGone, newPerson } from './support/app'
import { openOnline, sessionOf } from './support/online'

// openChat waits for this message, so it has to be stored before the first page opens.
beforeAll(async () => {
  await good(
    ann.db
      .from('messages')
      .insert({ conversation_id: chat, sender_id: ann.id, body: 'On the train' })
      .select(),
  )
})
afterEach(closePages)

const NO_LINE = /No connection to the server/
const field = (page: Page) => page.getByRole('textbox', { name: 'Message' })
/**
 * Playwright ignores exact for a pattern: a string has to be the whole name, while /Ann Lee/ also
 * finds a row with more text in it.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

async function openChat(width: number) {
  const page = await openOnline(server, bob, { path: '/chats', width, height: 800 })
  await button(page, /Ann Lee/)
    .first()
    .click()
  await page.getByText('On the train').last().waitFor()
  await field(page).fill('half a word')
  return page
}

/**
 * Offline mode refuses new requests. The sockets already open are cut at the server, so the page
 * doesn't go on hearing through them.
 */
async function loseLine(page: Page) {
  await page.context().setOffline(true)
  server.cutSockets()
}

/**
 * With last(), the layer opened on top of others is the one searched, as far as it also comes last
 * in the document.
 */
const LAYERS = 'dialog[open], [role=menu]'

/** The names of what can be pressed in there. */
const pressable = (page: Page, place: string) =>
  page
    .locator(place)
    .last()
    .locator('button:not([aria-disabled=true]), [role=menuitem]')
    .evaluateAll(all =>
      all.filter(each => each.checkVisibility()).map(each => each.ariaLabel ?? each.textContent ?? ''),
    )

/**
 * Finds the button by the same rule as pressable, label before text, so a name from that list fits
 * here. Of several with one name, the first is pressed.
 */
async function press(page: Page, place: string, name: string, byKey: boolean) {
  const target = page.locator(place).last().locator('button, [role=menuitem]')
  const index = (
    await target.evaluateAll(all => all.map(each => each.ariaLabel ?? each.textContent))
  ).indexOf(name)
  // An earlier press has changed its name, as "Translate chat" does.
  if (index < 0) return
  if (byKey) await target.nth(index).press('Enter')
  else await target.nth(index).click()
  // A missing file is known at once.
  await page.waitForTimeout(300)
}

/** The browser's own drawing in place of a picture that didn't load. */
const tornPictures = (page: Page) =>
  page
    .locator('img')
    .evaluateAll(
      all =>
        (all as HTMLImageElement[]).filter(
          image =>
            image.complete &&
            image.src &&
            !image.naturalWidth &&
            image.checkVisibility({ visibilityProperty: true }),
        ).length,
    )

/** Back to the chat, whatever has come over it. */
async function backToChat(page: Page, address: string) {
  // Besides open layers, this finds messages within an inert part, which are there to see but
  // can't be used.
  const covered = page.locator(`${LAYERS}, [inert] article`)
  // Takes one step at a time and looks again: first back to the right address, then Escape for
  // what lies over the chat. Eight steps are the limit, so a screen that can't be left fails with
  // its address.
  for (let step = 0; step < 8; step++) {
    if (page.url() !== address) await page.goBack()
    else if (await covered.count()) await page.keyboard.press('Escape')
    // Selected words would bring the browser's own menu.
    else return page.evaluate(() => getSelection()?.removeAllRanges())
    await page.waitForTimeout(300)
  }
  throw new Error(`No way back to the chat from ${page.url()}`)
}

test.each([
  [1180, 'mouse'],
  [420, 'keyboard'],
] as const)(
  'at %i px, whoever loses the line can press whatever the chat offers, by %s',
  async (width, by) => {
    const page = await openChat(width)
    // What the chat fetches ahead has to arrive in these ten seconds. Once the line is gone, the
    // rest can't come.
    await page.waitForTimeout(10_000)
    await loseLine(page)
    const address = page.url()
    const CHAT = 'main'
    const message = page.locator('article').getByText('On the train').first()
    // Each place with the way to open it. A place is opened once to list its buttons and again
    // before each press, because backToChat closes it in between.
    const open: Record<string, () => Promise<void>> = {
      [CHAT]: async () => {},
      More: () => press(page, CHAT, 'More', by === 'keyboard'),
      Attach: () => press(page, CHAT, 'Attach', by === 'keyboard'),
      'the message': async () => {
        await message.click({ button: 'right' })
        await page.locator(LAYERS).first().waitFor()
      },
    }
    const broken: string[] = []
    for (const [name, opens] of Object.entries(open)) {
      await opens()
      const place = name === CHAT ? CHAT : LAYERS
      const names = new Set(await pressable(page, place))
      await backToChat(page, address)
      // Without this, a menu that came up empty would pass with nothing pressed. The second
      // argument names the place in the failure.
      expect(names.size, name).toBeGreaterThan(5)
      for (const each of names) {
        // They leave the chat, send what is written, or add to it.
        if (/^(Back|Close chat|Send|Table)$/.test(each)) continue
        await opens()
        await press(page, place, each, by === 'keyboard')
        // Gathers the failures instead of stopping, so one run lists the broken buttons by place
        // and name.
        if (await page.getByRole('alert').count()) broken.push(`${name}: ${each}`)
        // Both hold the chat until Escape.
        if (/^(Search in chat|Select)$/.test(each)) await page.keyboard.press('Escape')
        await backToChat(page, address)
      }
    }
    expect(broken).toEqual([])
    await press(page, CHAT, 'Stickers', by === 'keyboard')
    for (const tab of ['Stickers', 'GIFs', 'Emoji']) {
      await page.getByRole('tab', { name: tab, exact: true }).click()
      await page.waitForTimeout(500)
      // The tab stands in the comparison just so that a failure tells which one it was. The zeros
      // are alerts and torn pictures.
      expect([tab, await page.getByRole('alert').count(), await tornPictures(page)]).toEqual([tab, 0, 0])
    }
    expect(await field(page).inputValue()).toBe('half a word')
  },
)

test('what isn’t there without a line closes with words, and opens once it is back', async () => {
  const page = await openChat(1180)
  await loseLine(page)
  // Neither was opened before the line went, so their code isn't there yet, unlike in the test
  // above with its ten seconds.
  for (const name of ['Attach', 'Stickers']) {
    await button(page, name).click()
    await page.getByRole('dialog', { name: NO_LINE }).getByRole('button', { name: 'Done' }).click()
    await dialogsGone(page)
  }
  const person = page.getByRole('main').last().getByRole('button', { name: 'Ann Lee' }).first()
  await person.click()
  const pane = page.getByRole('alert').filter({ hasText: NO_LINE })
  await pane.getByRole('button', { name: 'Back' }).click()
  expect(await field(page).inputValue()).toBe('half a word')

  await person.click()
  await pane.waitFor()
  // Nothing is pressed after this: the pane that said there was no connection has to fill by
  // itself.
  await page.context().setOffline(false)
  await page.getByText('@annie').first().waitFor()
  await page.keyboard.press('Escape')
  await button(page, 'Attach').click()
  await page.getByText('Choose photos').waitFor()
})

/** Files are asked for and never come, until the answer is called. */
async function holdFiles(page: Page) {
  // Replaced as the promise is made, which happens at once, so the function returned below is the
  // one that lets the files go.
  let letThrough = () => {}
  const held = new Promise<void>(done => {
    letThrough = done
  })
  // Requests wait for one shared promise. Once it is resolved, later ones pass without a stop.
  await page.route('**/assets/**', async route => {
    await held
    await route.continue()
  })
  return letThrough
}

/**
 * The app itself gives up after about 15 seconds, so a wait for its words has to be longer than
 * that.
 */
const patience = { timeout: 60_000 }

/** Reads why there is nothing, tries again, and reads it again: the page is still the same. */
async function tryAgain(page: Page) {
  const broken = page.getByRole('alert').filter({ hasText: NO_LINE })
  await broken.getByRole('button', { name: 'Try again' }).click(patience)
  // The first alert has to go before the second is awaited, or the last wait would be met by the
  // one still on the screen.
  await broken.waitFor({ state: 'detached' })
  await broken.waitFor(patience)
}

test('whoever waits for files that hang reads why after 15 seconds, and has what comes late', async () => {
  const page = await openChat(1180)
  const letThrough = await holdFiles(page)
  await button(page, 'Attach').click()
  await page.getByRole('dialog', { name: NO_LINE }).getByRole('button', { name: 'Done' }).click(patience)
  await page.getByRole('main').last().getByRole('button', { name: 'Ann Lee' }).first().click()
  await tryAgain(page)
  letThrough()
  await page.getByText('@annie').first().waitFor()
  // The files asked for by "Attach" come long after its dialog was closed, and must not open it
  // now: 0 dialogs, and the text as it was.
  expect([await page.getByRole('dialog').count(), await field(page).inputValue()]).toEqual([0, 'half a word'])
  await page.keyboard.press('Escape')
  await button(page, 'Attach').click()
  await page.getByText('Choose photos').waitFor()
})

test('a screen whose files hang says so, and shows once they come', async () => {
  const page = await openOnline(server, bob, { path: '/chats', width: 420, height: 800 })
  await button(page, /Ann Lee/)
    .first()
    .waitFor()
  const letThrough = await holdFiles(page)
  await page.getByRole('tab', { name: 'Settings' }).click()
  // A mark on the window is lost in a reload, so finding it at the end proves that the screen
  // recovered in the same document.
  await page.evaluate(() => Object.assign(window, { isSame: true }))
  await tryAgain(page)
  letThrough()
  await page.getByText('Appearance').first().waitFor()
  expect(await page.evaluate(() => 'isSame' in window)).toBe(true)
})

test('a text of the last start goes out, though its code didn’t load at first', async () => {
  const body = 'From the tunnel'
  const message = { id: 'draft-1', body, senderId: 'me', createdAt: new Date().toISOString(), mine: true }
  // The shape in which the app keeps an unsent text, under a key with the account's id, so the
  // start finds it as if left by an earlier run.
  const unsent = JSON.stringify({ chatKey: chat, clientId: crypto.randomUUID(), message })
  const context = await newPerson({
    storage: { ...sessionOf(bob), [`velmo.unsent.${bob.id}.draft-1`]: unsent },
  })
  // Matches the built files by the beginning of their names, whatever follows the dash.
  const late = /assets\/(texts|outbox)-[^/]*\.js/
  let missed = 0
  await context.route(late, route => {
    missed++
    return route.abort()
  })
  const page = await openOnline(server, bob, { context, path: '/chats' })
  await button(page, /Ann Lee/)
    .first()
    .waitFor()
  await page.waitForTimeout(1000)
  // Makes sure that the pattern hit something. If those files got other names, nothing would be
  // aborted and the test would prove nothing.
  expect(missed).toBeGreaterThan(0)
  await context.unroute(late)
  // Asks the server as Ann, so the text has to have arrived, not just be shown on Bob's page.
  const isThere = async () => (await ann.db.from('messages').select('body').eq('body', body)).data?.length
  await expect.poll(isThere, patience).toBe(1)
})

test('a photo picked for the profile without a line takes nothing of what was typed', async () => {
  const page = await openOnline(server, bob, { path: '/profile' })
  const name = page.getByLabel('Name', { exact: true })
  // Typed but not yet saved, so a reload of the page would lose it.
  await name.fill('Bobby Ray')
  await loseLine(page)
  const pick = async () => {
    await button(page, 'Add a photo or video').click()
    // The wait for the chooser starts together with the click, as the event could pass before a
    // later wait began.
    const [chooser] = await Promise.all([
      page.waitForEvent('filechooser'),
      button(page, 'Photo or video from gallery').click(),
    ])
    await chooser.setFiles('interface/assets/demo/medeu.jpg')
  }
  await pick()
  await page.getByRole('dialog', { name: NO_LINE }).getByRole('button', { name: 'Done' }).click()
  // By now the chats have wanted to invite them to the sky.
  await page.waitForTimeout(22_000)
  expect([await name.inputValue(), await page.getByRole('alert').count()]).toEqual(['Bobby Ray', 0])
  await page.context().setOffline(false)
  // The same picking works once the line is back, with no reload in between.
  await pick()
  await button(page, 'Done').click()
  await page.getByRole('button', { name: /^Open the photo/ }).waitFor()
})

test('texts written while a proxy finds no server behind it arrive once and in order, without a press', async () => {
  const page = await openChat(1180)
  // A page of HTML with status 502 is an answer, not a lost line, so the browser still counts as
  // online and the app has to see the failure itself.
  const heal = server.fail({ answer: { status: 502, html: '<h1>502 Bad Gateway</h1>' } })
  // Cuts the sockets twice a second, so the page can't live on one that it has just opened again.
  const cut = setInterval(server.cutSockets, 500)
  const texts = ['One', 'Two', 'Three']
  for (const text of texts) {
    await field(page).fill(text)
    await page.keyboard.press('Enter')
    await page.waitForTimeout(3000)
  }
  // With the nine seconds above, the app has had about half a minute of failures before the server
  // is well again, so it has to be still trying.
  await page.waitForTimeout(20_000)
  heal()
  clearInterval(cut)
  const stored = async () => {
    const rows = await good(
      ann.db.from('messages').select('body').eq('sender_id', bob.id).in('body', texts).order('created_at'),
    )
    return rows.map(({ body }: { body: string }) => body)
  }
  // The whole list is compared, so a text that came twice, is missing or stands out of order
  // doesn't match.
  await expect.poll(stored).toEqual(texts)
})

test('a song, a film and an archive go on working for their sender once the originals are deleted', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmo-originals-'))
  const original = (name: string, bytes: Uint8Array) => {
    writeFileSync(join(folder, name), bytes)
    return join(folder, name)
  }
  const page = await openOnline(server, bob, { path: `/chats?chat=${chat}` })
  const attach = async (row: string, file: string) => {
    await button(page, 'Attach').click()
    const [chooser] = await Promise.all([
      page.waitForEvent('filechooser'),
      page.getByRole('dialog').getByText(row, { exact: true }).click(),
    ])
    await chooser.setFiles(file)
  }
  // Waits until the server has a row of this kind. The originals may be deleted only after that,
  // or the upload could still be reading them.
  const sent = (kind: string) =>
    expect
      .poll(async () =>
        (await good(bob.db.from('message_attachments').select('mime_type'))).map(row => row.mime_type),
      )
      .toContainEqual(expect.stringContaining(kind))
  await attach('File', original('Song.mp3', readFileSync('server/samples/song.mp3')))
  await sent('audio')
  // Packed here with one known entry, whose name is later looked for when the archive is opened.
  await attach('File', original('Keys.zip', zipSync({ 'readme.md': strToU8('Under the mat') })))
  await sent('zip')
  await attach('Choose photos', original('film.mp4', readFileSync('server/samples/note.mp4')))
  await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  await sent('video')
  await page.getByRole('button', { name: 'Save the video' }).waitFor()
  // From here on the files that were picked don't exist, so what plays or opens below can't come
  // from them.
  rmSync(folder, { recursive: true })

  const song = page.locator('article', { hasText: 'Song' })
  await song.getByRole('button', { name: 'Play' }).click()
  await song.getByRole('button', { name: 'Pause' }).waitFor()
  await page.locator('article', { hasText: 'Keys.zip' }).getByText('Keys.zip').click()
  await page.getByText('readme.md').waitFor()
  await page.keyboard.press('Escape')
  await button(page, 'Play').last().click()
  const film = page.locator('dialog video')
  // The time has to move on: a player that opened but got no data would stay at 0.
  await expect.poll(() => film.evaluate(film => (film as HTMLVideoElement).currentTime)).toBeGreaterThan(0.2)
})

test('a voice and a photo whose links have run out play and are saved by new ones', async () => {
  // Puts a file into the storage as Ann and then makes a message of it, so Bob's page meets it as
  // something received.
  const send = async (name: string, p_mime: string, p_type: string, bytes: Buffer) => {
    const path = `${chat}/1-${name}`
    await good(
      ann.db.storage.from('attachments').upload(path, new Blob([new Uint8Array(bytes)], { type: p_mime })),
    )
    const measures = { p_width: 600, p_height: 400, p_duration_ms: p_type === 'audio' ? 3000 : null }
    const given = {
      p_conversation: chat,
      p_path: path,
      p_mime,
      p_size: bytes.length,
      p_type,
      p_reply_to: null,
    }
    await good(ann.db.rpc('send_attachment', { ...given, ...measures }))
  }
  await send('voice.mp3', 'audio/mpeg', 'audio', readFileSync('server/samples/song.mp3'))
  await send('photo.jpg', 'image/jpeg', 'image', readFileSync('interface/assets/demo/medeu.jpg'))
  const page = await openOnline(server, bob, { path: `/chat/${chat}` })
  const photo = page.locator('article').getByRole('button', { name: /photo/i }).last()
  await photo.click()
  await button(page, 'Save to gallery').waitFor()
  // The links of before, and no others.
  let renewed = false
  // Asking for a signed link is a POST, so this turns true when the page wants a new one, and
  // stays so until it is reset.
  page.on('request', request => {
    renewed ||= request.method() === 'POST' && request.url().includes('/object/sign/')
  })
  // Links with a token are refused with 400 until a new one was asked for, which is how links that
  // ran out behave.
  await page.route('**/object/sign/attachments/*/*?token=*', route =>
    renewed ? route.continue() : route.fulfill({ status: 400, json: { message: 'expired' } }),
  )
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    button(page, 'Save to gallery').click(),
  ])
  // The refusal is a JSON text of about 20 bytes, so a file above 1000 bytes can't be the saved
  // error.
  expect(readFileSync(await download.path()).length).toBeGreaterThan(1000)
  await page.keyboard.press('Escape')

  // Has the links refused again for the voice. Left at true, it would let them through and make
  // the last check pass by itself.
  renewed = false
  const voice = page
    .locator('article')
    .filter({ has: page.getByRole('button', { name: 'Play' }) })
    .last()
  await voice.getByRole('button', { name: 'Play' }).click()
  // Looked for anew, as voice is defined by having a "Play" button, which becomes "Pause" with the
  // click.
  await page.locator('article').getByRole('button', { name: 'Pause' }).waitFor()
  expect(renewed).toBe(true)
})

test('whoever closes the page over a large upload is asked, and then reads that it was not sent', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmo-large-'))
  const film = join(folder, 'Wedding.bin')
  writeFileSync(film, '')
  // Stretches the empty file to 80 × 1,048,576 = 83,886,080 bytes, which read as zeros, without
  // building them in memory.
  truncateSync(film, 80 * 2 ** 20)
  const page = await openOnline(server, bob, { path: `/chat/${chat}` })
  await button(page, 'Attach').click()
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('dialog').getByText('File', { exact: true }).click(),
  ])
  // Each part of the upload now takes at least 1.5 seconds, so it is still going on when the page
  // is reloaded.
  const slow = server.fail({ on: 'PUT /v1/uploads', delayMs: 1500 })
  await chooser.setFiles(film)
  const message = page.locator('article', { hasText: 'Wedding.bin' })
  await message.waitFor()
  await page.waitForTimeout(1000)
  const asked: string[] = []
  // With a listener in place, Playwright leaves the answer to it: without accept() the reload
  // would hang at the question.
  page.on('dialog', dialog => {
    asked.push(dialog.type())
    return dialog.accept()
  })
  await page.reload()
  expect(asked).toEqual(['beforeunload'])
  slow()
  await message.getByText('not sent').waitFor()
  await message.getByText('Wedding.bin').click({ button: 'right' })
  const sheet = page.getByRole('dialog', { name: 'Message not sent' })
  await sheet.getByText(/too large to be kept/).waitFor()
  // The file wasn't kept, so there is nothing to send a second time and the sheet must not offer
  // it.
  expect(await sheet.getByRole('button').allTextContents()).not.toContain('Send again')
  rmSync(folder, { recursive: true })
})
