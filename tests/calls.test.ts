/*
 * Makes real calls between browser pages against a test server and checks both ends: what the
 * pages show, which media tracks still run, and what the database holds. Two people and their chat
 * are made once. Most tests open a page for each of them, let one ring and the other accept or
 * decline, and then disturb the call in some way. The table of seats tells who is connected: the
 * same ids mean that a line held, new ones that somebody came back. After each test the pages are
 * closed and active calls are ended, so the next one starts in silence.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, closePages, newPage } from './support/app'
import { hangUp, openCaller, press, says, talking } from './support/callers'
import { lockedBy } from './support/locked-by'
import { openOnline } from './support/online'

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer({ control: true })
  // Nobody rings as often as a test.
  await server.limit('calls', 1000)
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

afterEach(async () => {
  // The pages go first, so that none of them is still in a call when its row is ended below.
  await closePages()
  // What a failed test has left would ring in the next one.
  await server.own(query => query("update call_sessions set status = 'ended' where status = 'active'"))
})

const open = (person: Somebody) => openCaller(server, person, chat)
/**
 * Waits until each recorded track has ended, so no camera or microphone is still in use. An empty
 * list passes too, so it tells something only after a call that took a device.
 */
const isFree = (page: Page) =>
  expect
    .poll(() => page.evaluate(() => window.taken.every(({ readyState }) => readyState === 'ended')))
    .toBe(true)
/**
 * The newest call decides, so it has to be asked before another one starts. At least one call must
 * exist.
 */
const lastStatus = async () => {
  const sql = 'select status from call_sessions order by created_at desc limit 1'
  return (await server.own(query => query(sql)))[0]!.status
}

/** Who is in calls now; whoever comes back after a broken line has another seat. */
const seats = async () =>
  (await server.own(query => query('select id from app.call_seats order by id'))).map(row => row.id)

/** Whether the others' picture moves and their voices are heard, within a while. */
const arrives = (page: Page) =>
  page.evaluate(async () => {
    const context = new AudioContext()
    const meter = context.createAnalyser()
    const wave = new Float32Array(meter.fftSize)
    let sound: MediaProvider | null = null
    let picture: HTMLVideoElement | undefined
    let firstFrame = 0
    let [hears, sees] = [false, false]
    const began = performance.now()
    // Looks ten times a second for up to a minute. It returns what was found instead of throwing,
    // so the caller's comparison shows which of the two was missing.
    while (!(hears && sees) && performance.now() - began < 60_000) {
      await new Promise(resolve => setTimeout(resolve, 100))
      // Whatever is sent anew comes in another element.
      const voice = document.querySelector('audio')?.srcObject ?? null
      // Connects a stream once, when it first appears or has been replaced.
      if (voice && voice !== sound) context.createMediaStreamSource(voice as MediaStream).connect(meter)
      sound = voice
      meter.getFloatTimeDomainData(wave)
      // One sample with an amplitude of 0.01 is enough. Once true it stays true, so sound and
      // picture needn't come at the same moment.
      hears ||= Math.max(...wave.map(Math.abs)) >= 0.01
      // The width tells the others' picture from one's own, which is small in its corner.
      const shown = [...document.querySelectorAll('video')].find(({ clientWidth }) => clientWidth > 200)
      const frames = shown?.getVideoPlaybackQuality().totalVideoFrames ?? 0
      // Counts from the frames an element had when it was first seen. If that was 40, it takes 45
      // to show that the picture moves; a still one stays at 40.
      if (shown !== picture) firstFrame = frames
      picture = shown
      sees ||= frames >= firstFrame + 5
    }
    await context.close()
    return { hears, sees }
  })

test('two people see and hear each other, sealed; the call goes on while one of them reads elsewhere', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await press(mine, 'Video call')
  await press(theirs, 'Accept')
  await Promise.all([mine, theirs].map(talking))
  expect(await Promise.all([mine, theirs].map(arrives))).toEqual(Array(2).fill({ hears: true, sees: true }))
  const emoji = (page: Page) => page.getByRole('img', { name: 'compare these' }).innerText()
  // Both sides have to show the same signs, since people compare them to know that they share a
  // key.
  expect(await emoji(mine)).toBe(await emoji(theirs))
  await says(mine, 'END-TO-END ENCRYPTED')

  await press(mine, 'Effects')
  // Both waits start before the effect is thrown, because it passes quickly.
  const thrown = [mine, theirs].map(page => page.locator('[class*=_particle_]').first().waitFor())
  const named = theirs.locator('[class*=_layer_] > [class*=_caption_]').innerText()
  await press(mine, 'Lasers')
  await Promise.all(thrown)
  expect(await named).toBe('Ann Lee')

  // Compared after the call was minimised and opened again: the same ids mean that nobody had to
  // connect anew.
  const before = await seats()
  await press(mine, 'Minimise')
  const bar = mine.getByRole('button', { name: 'Back to the call' })
  await bar.waitFor()
  await mine.evaluate(() => {
    const { now } = Date
    // Adds an hour to the page's clock, which still goes on from there, as when a computer's time
    // is changed during a call.
    Date.now = () => now() + 3_600_000
  })
  await mine.waitForTimeout(1500)
  expect(await bar.innerText()).toMatch(/\b[01]:\d\d\b/)
  await press(mine, 'Back')
  await press(mine, 'Back to the call')
  expect(await arrives(mine)).toEqual({ hears: true, sees: true })
  expect(await seats()).toEqual(before)

  await hangUp(theirs)
  await says(mine, 'Call ended')
  await Promise.all([mine, theirs].map(isFree))
  await expect.poll(() => mine.locator('[data-route="call/[id]"]').count()).toBe(0)
  expect(await lastStatus()).toBe('ended')
})

test('whoever adds an account in a call is asked first, in another tab too', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await press(mine, 'Voice call')
  await press(theirs, 'Accept')
  await Promise.all([mine, theirs].map(talking))
  await press(mine, 'Minimise')
  await press(mine, 'Back')
  await mine.locator('[aria-label="Settings"]').first().click()
  const question = mine.getByRole('dialog', { name: 'Call in progress' })
  await press(mine, 'Add an account')
  await question.getByRole('button', { name: 'Cancel' }).last().click()
  await question.waitFor({ state: 'detached' })
  // After Cancel the call has to be there still, with its bar.
  await mine.getByRole('button', { name: 'Back to the call' }).waitFor()
  // A tab in the same context shares the storage and the sign-in, but the call itself runs in the
  // first tab. The question has to come here too, and ending the call here has to reach the other
  // tab.
  const tab = await newPage(mine.context())
  await tab.goto(mine.url())
  await press(tab, 'Add an account')
  await tab
    .getByRole('dialog', { name: 'Call in progress' })
    .getByRole('button', { name: 'End call' })
    .click()
  await says(tab, 'Back to @annie')
  await says(theirs, 'Call ended')
  await Promise.all([mine, theirs].map(isFree))
})

// Switching asks about the call first, signing out ends it without a question.
test.each([
  { way: 'switches accounts', press: 'Bob Ray', asked: true },
  { way: 'signs out', press: 'Sign out', asked: false },
])('a call that is still starting when its caller $way rings no longer', async way => {
  // One of the cases signs out, so the caller works with a session made for this test and not with
  // the one the other tests share.
  const [caller, other] = await Promise.all([server.signIn('annie'), server.signIn('bobby')])
  const [mine, theirs] = await Promise.all([open(caller), open(bob)])
  const { id, session } = other
  const saved = { id, displayName: 'Bob Ray', refreshToken: session.refresh_token }
  // Puts Bob among the accounts saved on this device, so that the settings offer him to switch to.
  // The reload makes the page read the list.
  await mine.evaluate(text => localStorage.setItem('velmo.accounts.v1', text), JSON.stringify([saved]))
  await mine.reload()
  // Delays the request that makes the call for six seconds, so that the caller can leave while the
  // call is still starting.
  server.fail({ on: 'POST .*call_sessions', holdMs: 6000, times: 1 })
  await press(mine, 'Voice call')
  const accept = theirs.getByRole('button', { name: 'Accept' })
  await accept.waitFor()
  await press(mine, 'Minimise')
  await press(mine, 'Back')
  await mine.locator('[aria-label="Settings"]').first().click()
  await mine.getByRole('button', { name: way.press }).click()
  if (way.asked) await mine.getByRole('dialog').getByRole('button', { name: 'End call' }).click()
  await accept.waitFor({ state: 'detached' })
  // Nobody took it, so it is "missed" and not "ended".
  expect(await lastStatus()).toBe('missed')
})

// Where nothing is given to press, the caller ends the call, and no words are expected on the
// caller's own page.
test.each([
  { by: 'refusing it', press: 'Decline', hears: 'Call declined', status: 'declined' },
  { by: 'the caller', press: null, hears: null, status: 'missed' },
])('a call that nobody took is ended by $by, and nothing rings or listens any more', async end => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await press(mine, 'Voice call')
  await theirs.getByRole('button', { name: 'Accept' }).waitFor()
  await says(mine, 'Calling…')
  await (end.press ? press(theirs, end.press) : press(mine, 'End call'))
  if (end.hears) await says(mine, end.hears)
  await theirs.getByRole('button', { name: 'Accept' }).waitFor({ state: 'detached' })
  await expect.poll(() => mine.locator('[data-route="call/[id]"]').count()).toBe(0)
  await isFree(mine)
  expect(await lastStatus()).toBe(end.status)
  // Going forward in the history may not lead back into the call that is over.
  await mine.goForward()
  await expect.poll(() => mine.url()).toContain('/chat/')
})

test('two people who ring each other at once are in one call', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await Promise.all([mine, theirs].map(page => press(page, 'Voice call')))
  await Promise.all([mine, theirs].map(talking))
  await Promise.all([mine, theirs].map(page => says(page, 'END-TO-END ENCRYPTED')))
  // Grouped by call, two seats in one call make one row. Two calls would make two.
  const calls = await server.own(query => query('select call_id from app.call_seats group by 1'))
  expect(calls).toHaveLength(1)
  await press(mine, 'End call')
  await says(theirs, 'Call ended')
})

test('with another key on one side both go on in the clear, and say so', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  // The declined call is needed for what it leaves behind: its key envelopes are put into the next
  // call below.
  await press(mine, 'Voice call')
  await press(theirs, 'Decline')
  await expect.poll(() => mine.locator('[data-route="call/[id]"]').count()).toBe(0)
  await press(mine, 'Video call')
  // Once it rings there is an active call to change, and Bob hasn't accepted it yet.
  await theirs.getByRole('button', { name: 'Accept' }).waitFor()
  // The envelopes of the call before open as well, to that call's key.
  await server.own(query =>
    query(`update call_sessions set key_envelopes = (
      select key_envelopes from call_sessions where status <> 'active' order by created_at desc limit 1)
      where status = 'active'`),
  )
  await press(theirs, 'Accept')
  await Promise.all([mine, theirs].map(page => says(page, 'NOT ENCRYPTED')))
  expect(await Promise.all([mine, theirs].map(arrives))).toEqual(Array(2).fill({ hears: true, sees: true }))
  await hangUp(mine)
  await says(theirs, 'Call ended')
})

test('a line that breaks for a moment comes back, and the call goes on', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await press(mine, 'Video call')
  await press(theirs, 'Accept')
  // Sound and picture have to flow before the cut, or coming back would prove nothing.
  await Promise.all([mine, theirs].map(arrives))
  const before = await seats()
  server.cutSockets()
  // Waits for two ids that weren't there before, so both sides have really connected anew.
  await expect.poll(async () => (await seats()).filter(id => !before.includes(id)).length).toBe(2)
  expect(await Promise.all([mine, theirs].map(arrives))).toEqual(Array(2).fill({ hears: true, sees: true }))
  expect(await lastStatus()).toBe('active')
})

test('the computer’s sound ends with the picture it came with, each time', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await mine.evaluate(() => {
    // Stands in for the browser's window for choosing a screen, with a drawn picture and a steady
    // tone.
    navigator.mediaDevices.getDisplayMedia = async () => {
      const context = new AudioContext()
      const sound = context.createMediaStreamDestination()
      const tone = context.createOscillator()
      tone.connect(sound)
      tone.start()
      const picture = document.createElement('canvas')
      picture.getContext('2d')!.fillRect(0, 0, 300, 150)
      const stream = new MediaStream([...picture.captureStream(5).getTracks(), ...sound.stream.getTracks()])
      // From here the list holds the shared screen's tracks and no longer the microphone's, which
      // goes on running. That is why the check for free devices can pass in the middle of the
      // call.
      window.taken = stream.getTracks()
      return stream
    }
  })
  await press(mine, 'Voice call')
  await press(theirs, 'Accept')
  await Promise.all([mine, theirs].map(talking))
  // The voice is one audio element on the other side, the computer's sound a second one.
  const sounds = (count: number) => expect.poll(() => theirs.locator('audio').count()).toBe(count)
  // Twice, since the second sharing has to work after the first was cleared away.
  for (let times = 0; times < 2; times++) {
    await press(mine, 'Screen')
    await sounds(2)
    await mine.evaluate(() => {
      const picture = window.taken.find(({ kind }) => kind === 'video')!
      picture.stop()
      // Stopping a track from code fires no event, so it is sent by hand, as if the browser had
      // ended the sharing. The tone is left running, and the app has to end it.
      picture.dispatchEvent(new Event('ended'))
    })
    await isFree(mine)
    await sounds(1)
  }
})

test.each(['devices', 'tabs'])(
  'two %s that take a call at once: one talks, and the call goes on',
  async two => {
    const [mine, theirs] = await Promise.all([open(ann), open(bob)])
    // Tabs share one context and sign-in. Another device needs a sign-in of its own for the same
    // person.
    const again = two === 'tabs' ? await newPage(theirs.context()) : await open(await server.signIn('bobby'))
    if (two === 'tabs') await again.goto(theirs.url())
    const devices = [theirs, again]
    await press(mine, 'Voice call')
    const accepts = devices.map(page => page.getByRole('button', { name: 'Accept' }))
    for (const accept of accepts) await accept.waitFor()
    // Clicked from within the pages once both ring, without Playwright's checks before a click, so
    // that the two come as close together as possible.
    await Promise.all(accepts.map(accept => accept.evaluate((button: HTMLElement) => button.click())))
    await talking(mine)
    await expect.poll(async () => (await seats()).length).toBe(2)
    // Sorted, because either of the two may win.
    const inCall = async () =>
      (await Promise.all(devices.map(page => page.locator('[data-route="call/[id]"]').count()))).sort()
    await expect.poll(inCall).toEqual([0, 1])
    // Fits from 0:04 up to 9:59, so the call has lasted some seconds after the loser let go.
    await says(mine, /^(0:0[4-9]|0:[1-5]\d|[1-9]:\d\d)$/)
    expect([(await seats()).length, await lastStatus()]).toEqual([2, 'active'])
  },
)

/** As when a device is unplugged, or its use forbidden. */
const takeAway = (page: Page, kind: string, error: string) =>
  page.evaluate(
    ([kind, error]) => {
      const { mediaDevices } = navigator
      const given = mediaDevices.getUserMedia
      // Asking again fails with the same error until the device is given back.
      mediaDevices.getUserMedia = async () => {
        throw new DOMException('Gone', error)
      }
      // Put on the window so that a test can call it later by name. It restores the function and
      // tells the page nothing about it.
      Object.assign(window, { giveBack: () => Object.assign(mediaDevices, { getUserMedia: given }) })
      // The newest track of the kind is the one in use, as earlier ones may have ended already.
      const track = window.taken.findLast(each => each.kind === kind)!
      track.stop()
      track.dispatchEvent(new Event('ended'))
    },
    [kind, error],
  )
/**
 * Reads the pressed state, which is the word "true" or "false", and polls because it follows the
 * device with a delay.
 */
const isOn = (page: Page, device: string, on: boolean) =>
  expect
    .poll(() => page.getByRole('button', { name: device, exact: true }).getAttribute('aria-pressed'))
    .toBe(String(on))

test('a camera that was unplugged shows as off, and one press brings it back', async () => {
  const page = await open(ann)
  await press(page, 'Video call')
  const films = () =>
    page.evaluate(() => window.taken.some(track => track.kind === 'video' && track.readyState === 'live'))
  // Published, it shows in its own corner.
  await page.locator('video').waitFor()
  await takeAway(page, 'video', 'NotFoundError')
  await isOn(page, 'Camera', false)
  // The camera can be had again, but it stays off until it is pressed.
  await page.evaluate('giveBack()')
  await press(page, 'Camera')
  await isOn(page, 'Camera', true)
  await expect.poll(films).toBe(true)
})

test('whose microphone is forbidden during a call reads that nobody hears them', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await press(mine, 'Voice call')
  await press(theirs, 'Accept')
  await Promise.all([mine, theirs].map(talking))
  // Forbidden, not missing: the page has to say so in other words than for an unplugged
  // microphone, and it takes a press on "Unmute" to be heard again.
  await takeAway(mine, 'audio', 'NotAllowedError')
  await says(mine, 'No access to the microphone')
  await press(mine, 'Done')
  await mine.evaluate('giveBack()')
  await press(mine, 'Unmute')
  await isOn(mine, 'Microphone', true)
  await theirs.getByText('microphone off').waitFor({ state: 'detached' })
})

test('whose only microphone is unplugged reads so, and is heard again once there is one', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await press(mine, 'Voice call')
  await press(theirs, 'Accept')
  await Promise.all([mine, theirs].map(talking))
  await takeAway(mine, 'audio', 'NotFoundError')
  await says(mine, 'No microphone found')
  await theirs.getByText('microphone off').waitFor()
  await mine.evaluate('giveBack()')
  // Nothing is pressed here. The app has to notice by itself that there is a microphone again.
  await theirs.getByText('microphone off').waitFor({ state: 'detached' })
})

test('whoever answers while the app is locked reads at once that nobody hears them', async () => {
  const mine = await open(ann)
  // Nothing lets this page use a microphone.
  const theirs = await openOnline(server, bob, { storage: lockedBy('1234', 0) })
  await says(theirs, 'Enter your passcode')
  await press(mine, 'Voice call')
  await press(theirs, 'Accept')
  await says(theirs, 'No access to the microphone')
})

test('a page that only asks whether it may go keeps its call', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await press(mine, 'Voice call')
  await press(theirs, 'Accept')
  await Promise.all([mine, theirs].map(talking))
  const before = await seats()
  // The event comes without the page going anywhere, as when somebody is asked whether to leave
  // and stays. Whoever hung up on this event would lose the call.
  await mine.evaluate(() => dispatchEvent(new Event('beforeunload')))
  await mine.waitForTimeout(1000)
  expect(await seats()).toEqual(before)
  await hangUp(mine)
})

test('whoever reloads while reading elsewhere has left the call', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await press(mine, 'Voice call')
  await press(theirs, 'Accept')
  await Promise.all([mine, theirs].map(talking))
  // With the call minimised the page shows something else, so the reload doesn't come back to the
  // call screen and the call has to end.
  await press(mine, 'Minimise')
  await mine.getByRole('button', { name: 'Back to the call' }).waitFor()
  await mine.reload()
  // Nobody waits for them to come back.
  await expect.poll(lastStatus, { timeout: 20_000 }).toBe('ended')
})

test('whoever reloads comes back into the call, whoever closes the page has soon left it', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  await press(mine, 'Video call')
  await press(theirs, 'Accept')
  await Promise.all([mine, theirs].map(arrives))
  const emoji = (page: Page) => page.getByRole('img', { name: 'compare these' }).innerText()
  for (const page of [mine, theirs]) {
    // The address has to name the call before the reload, because it is what the new page still
    // has to find the call by.
    await expect.poll(() => page.url()).toContain('callId=')
    await page.reload()
    await says(page, 'Join the call?')
    await press(page, 'Accept')
    expect(await Promise.all([mine, theirs].map(arrives))).toEqual(Array(2).fill({ hears: true, sees: true }))
    await Promise.all([mine, theirs].map(each => says(each, 'END-TO-END ENCRYPTED')))
    expect(await emoji(mine)).toBe(await emoji(theirs))
    // Whoever came back has replaced the old seat. A third one would mean that the old one was
    // left behind.
    expect(await seats()).toHaveLength(2)
  }
  // Joining again may not have made a new call beside the first.
  expect(
    await server.own(query => query("select id from call_sessions where status = 'active'")),
  ).toHaveLength(1)

  // Reloaded without accepting, this page has left its seat just as a closed one would. The call
  // ends for the other side, and the question here goes away by itself.
  await theirs.reload()
  await says(theirs, 'Join the call?')
  await says(mine, 'Call ended')
  await theirs.getByText('Join the call?').waitFor({ state: 'detached' })
  expect(await lastStatus()).toBe('ended')
})
