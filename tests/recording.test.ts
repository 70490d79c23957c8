/*
 * Records voice messages in browsers whose microphone plays a known sound, and checks as the
 * receiver what arrives. `hold` presses the button and gives back a way to slide, `voices` lists
 * what has arrived, and `heard` decodes the newest one to measure its length and pitch. The tests
 * share one server and one chat, where voices pile up. The first test expects exactly one voice
 * and so has to run first; the others count from what they found.
 */
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { restingPlace } from './support/calm'
import { closeMicrophones, hearing } from './support/microphone'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
let tone: Browser
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  // The 440 here is the pitch that `heard` has to find again in the first test.
  tone = await hearing([[440, 10]])
})
afterAll(async () => {
  await closeMicrophones()
  await closeApp()
  await server.close()
})

/** Ann's page, whose tracks `window.tracks` has. */
async function open(browser: Browser, prepare?: () => void) {
  const context = await browser.newContext({ viewport: { width: 1180, height: 820 } })
  await context.grantPermissions(['microphone'])
  // Runs in the page before the app's own code, so the app gets the wrapped `getUserMedia` and its
  // tracks are noted. The function is sent over as text and can't see this file's variables, which
  // is why the session comes as an argument.
  await context.addInitScript(session => {
    localStorage.setItem('sb-localhost-auth-token', session)
    const tracks: MediaStreamTrack[] = []
    Object.assign(window, { tracks })
    const { mediaDevices } = navigator
    // Without `bind` the browser's function would lose its object and refuse the call.
    const ask = mediaDevices.getUserMedia.bind(mediaDevices)
    mediaDevices.getUserMedia = async wishes => {
      const stream = await ask(wishes)
      tracks.push(...stream.getTracks())
      return stream
    }
  }, JSON.stringify(ann.session))
  // `prepare` is sent as text too, so it can't use variables from outside itself.
  if (prepare) await context.addInitScript(prepare)
  const page = await openOnline(server, ann, { context, path: `/chat/${chat}` })
  await mic(page).waitFor()
  return page
}

const mic = (page: Page) => page.getByRole('main').getByRole('button', { name: 'Voice message' })
const isRecording = (page: Page) => page.getByRole('timer', { name: 'Recording' }).count()
const liveTracks = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as { tracks: MediaStreamTrack[] }).tracks.map(track => track.readyState === 'live'),
  )

/**
 * Leaves the mouse button down: the caller has to let go. The returned function counts from the
 * middle of the button, not from the last position, so `(0, -80)` ends 80 pixels above it. Its
 * five steps make the page see a slide and not a jump.
 */
async function hold(page: Page) {
  const { x, y, width, height } = await restingPlace(mic(page))
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  return (right: number, down: number) =>
    page.mouse.move(x + width / 2 + right, y + height / 2 + down, { steps: 5 })
}

/** What has arrived, oldest first. */
async function voices() {
  // The order matters, since `at(-1)` is taken as the newest voice.
  const sent = bob.db.from('messages').select('id').eq('message_type', 'audio').order('created_at')
  const ids = (await good(sent)).map(({ id }) => id)
  const files = await good(bob.db.from('message_attachments').select('message_id, storage_path, duration_ms'))
  // The attachments come in no promised order, so they are lined up by message. A message without
  // an attachment row drops out through the empty array.
  return ids.flatMap(id => files.find(({ message_id }) => message_id === id) ?? [])
}

/** What Bob's browser hears in the newest voice: its length and its pitch. */
async function heard(page: Page) {
  // Fails on an empty list, so callers first wait until a voice has arrived.
  const { storage_path } = (await voices()).at(-1)!
  const { signedUrl } = await good(bob.db.storage.from('attachments').createSignedUrl(storage_path, 60))
  return page.evaluate(async url => {
    const bytes = await (await fetch(url)).arrayBuffer()
    // Decoding converts the sound to the context's rate, whatever the file had, so 48,000 samples
    // are one second.
    const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(bytes)
    // Takes the second from 1.0 to 2.0. As it is exactly one second long, the number of waves in
    // it is the pitch in hertz. A voice shorter than a second leaves no samples and gives 0.
    const samples = sound.getChannelData(0).slice(48_000, 96_000)
    let waves = 0
    // A wave counts where the sound rises through zero, once per period: a tone of 440 gives about
    // 440.
    for (let n = 1; n < samples.length; n++) if (samples[n - 1]! < 0 && samples[n]! >= 0) waves++
    return { seconds: sound.duration, pitch: waves }
  }, signedUrl)
}

test('what is said while the button is held arrives, and the microphone is let go', async () => {
  const page = await open(tone)
  // Taken before the press, and `held` after the release, so `held` can be longer than the real
  // press but not shorter. That makes it fit as an upper limit.
  const pressedAt = Date.now()
  await hold(page)
  await expect.poll(() => isRecording(page)).toBe(1)
  await page.waitForTimeout(3000)
  await page.mouse.up()
  const held = (Date.now() - pressedAt) / 1000
  await expect.poll(async () => (await voices()).length).toBe(1)
  const { seconds, pitch } = await heard(page)
  // A busy machine presses and lets go late.
  expect(seconds).toBeGreaterThan(2.5)
  expect(seconds).toBeLessThan(held + 0.3)
  // Leaves room for a wave cut at either end and for loss in encoding: 416 to 464 pass.
  expect(Math.abs(pitch - 440)).toBeLessThan(25)
  // One entry means one track was asked for, and `false` that it has ended.
  expect(await liveTracks(page)).toEqual([false])
  await page.context().close()
})

test('a tap, a slide up and a lost touch record on; a slide to the left throws it away', async () => {
  const before = (await voices()).length
  const page = await open(tone)
  const send = page.getByRole('main').getByRole('button', { name: 'Send', exact: true })
  const cancel = page.getByRole('button', { name: 'Cancel recording' })
  // Each way starts from a held button: the first lets go at once, the second slides up, the third
  // tells the page that the touch is lost.
  const ways: ((slide: Awaited<ReturnType<typeof hold>>) => Promise<unknown>)[] = [
    () => page.mouse.up(),
    slide => slide(0, -80),
    () => mic(page).dispatchEvent('pointercancel'),
  ]
  // Puts the caret into the text, so that the typing after the loop can show it came back.
  await writingIn(page).click()
  for (const way of ways) {
    await way(await hold(page))
    await send.waitFor()
    // After the second and third way the button is still down. Neither letting go nor Escape may
    // end the recording.
    await page.mouse.up()
    await page.keyboard.press('Escape')
    await expect.poll(() => isRecording(page)).toBe(1)
    await cancel.click()
    await expect.poll(() => isRecording(page)).toBe(0)
  }
  // The text has its caret back.
  await page.keyboard.type('x')
  await page.keyboard.press('Backspace')
  const slide = await hold(page)
  await page.waitForTimeout(1000)
  await slide(-140, 0)
  await expect.poll(() => isRecording(page)).toBe(0)
  // Let go after the recording is seen to end, which proves that the slide ended it and not the
  // release.
  await page.mouse.up()

  await mic(page).focus()
  await page.keyboard.press('Enter')
  await expect.poll(() => isRecording(page)).toBe(1)
  await page.waitForTimeout(1500)
  await page.keyboard.press('Enter')
  // Five recordings were started in this test, and just the last one, begun and ended with Enter,
  // may arrive.
  await expect.poll(async () => (await voices()).length).toBe(before + 1)
  expect(new Set(await liveTracks(page))).toEqual(new Set([false]))
  await page.context().close()
})

test('a recorder that never stops costs a second, and leaving the chat sends what was said', async () => {
  const before = (await voices()).length
  const page = await open(tone, () => {
    // No `stop` event will follow, so the app has to make do with the sound it has been handed so
    // far.
    MediaRecorder.prototype.stop = () => {}
  })
  await mic(page).press('Enter')
  await expect.poll(() => isRecording(page)).toBe(1)
  await page.waitForTimeout(3500)
  await page.getByRole('button', { name: 'Back' }).first().click()
  await expect.poll(async () => (await voices()).length).toBe(before + 1)
  const { duration_ms } = (await voices()).at(-1)!
  // Of about 3.5 seconds more than two must be left. The stored length and the decoded sound are
  // checked apart, as one could be right without the other.
  expect(duration_ms).toBeGreaterThan(2000)
  expect((await heard(page)).seconds).toBeGreaterThan(2)
  await page.context().close()
})

test('silence is not sent, and a voice that breaks off is, with a word about it', async () => {
  const before = (await voices()).length
  // Two browsers, because the sound of the microphone belongs to the whole browser.
  const [silent, broken] = await Promise.all([
    hearing([[0, 10]]),
    hearing([
      [440, 3],
      [0, 30],
    ]),
  ])
  const [mute, cut] = await Promise.all([silent, broken].map(browser => open(browser)))
  await Promise.all([mute, cut].map(page => mic(page!).press('Enter')))
  await mute!.getByText("The microphone isn't recording").waitFor()
  // An ordinary recording takes one track, as the first test shows; two mean the microphone was
  // asked for again before the app gave up.
  expect((await liveTracks(mute!)).length).toBe(2)
  await cut!.getByText('The recording was cut off').waitFor()
  // Counts for both pages together: the broken voice adds one, the silent one nothing.
  await expect.poll(async () => (await voices()).length).toBe(before + 1)
  await Promise.all([mute, cut].map(page => page!.context().close()))
})

test('a voice that could not be sent can be heard before it is sent again', async () => {
  const before = (await voices()).length
  const page = await open(tone)
  // Fails a single upload, so sending again succeeds without anything being restored.
  server.fail({ on: 'POST /sb/storage/v1/object/attachments', times: 1, answer: { status: 500, json: {} } })
  await mic(page).press('Enter')
  await expect.poll(() => isRecording(page)).toBe(1)
  await page.waitForTimeout(2000)
  await page.keyboard.press('Enter')
  const voice = page.locator('article', { hasText: 'not sent' })
  await voice.getByRole('button', { name: 'Play' }).click()
  // The upload was refused, so what plays here can't have come from the server.
  await voice.getByRole('button', { name: 'Pause' }).waitFor()
  await voice.getByText('not sent').click({ button: 'right' })
  await page.getByRole('button', { name: 'Send again' }).click()
  await expect.poll(async () => (await voices()).length).toBe(before + 1)
  await page.context().close()
})
