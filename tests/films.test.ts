/*
 * Plays and sends films in real pages and checks what becomes of them: how playback recovers from
 * errors, how many clips run or sound at once, what the keys do, and what the receiver's copy
 * still holds. Films are made in two ways: record draws one inside the page and hands it back as
 * base64, and makeFilm has ffmpeg write one that carries a location. State is mostly read off the
 * video elements themselves, by polling, because playing and loading take their own time. The
 * first and last tests start a server each and close it as their last step.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { good, startTestServer } from '../server/testing'
import { closeApp, openApp } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'
import { dropFiles } from './support/pictures'

afterAll(closeApp)

/** A film of some seconds. */
const record = (page: Page, seconds: number) =>
  page.evaluate(async seconds => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 160, height: 90 })
    const context = canvas.getContext('2d')!
    const recorder = new MediaRecorder(canvas.captureStream(20), { mimeType: 'video/webm;codecs=vp8' })
    const parts: Blob[] = []
    recorder.ondataavailable = ({ data }) => parts.push(data)
    recorder.start()
    // Ten paints a second, so 6 seconds make 60 passes. A canvas stream gets a new frame only when
    // the canvas is painted, and the hue moves by 12 degrees each time to keep the picture
    // changing.
    for (let n = 0; n < seconds * 10; n++) {
      context.fillStyle = `hsl(${n * 12} 70% 45%)`
      context.fillRect(0, 0, 160, 90)
      await new Promise(done => setTimeout(done, 100))
    }
    // The recorder was started without a time slice, so its data comes at the stop, just before
    // the stop event. Once this resolves, parts is complete.
    await new Promise(done => {
      recorder.onstop = done
      recorder.stop()
    })
    const bytes = new Uint8Array(await new Blob(parts).arrayBuffer())
    // Only plain values cross from the page to the test, hence a string. Bytes are turned into
    // characters one at a time, as spreading a whole film into a single call could exceed the
    // limit on arguments.
    return btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
  }, seconds)

test('a film whose link runs out goes on where it was, and gives up after three new links', async () => {
  const server = await startTestServer()
  const ann = await server.join('annie', 'Ann Lee')
  const page = await openOnline(server, ann, { path: `/chat/${await good(ann.db.rpc('saved_chat'))}` })
  await writingIn(page).waitFor()
  await dropFiles(page, [{ name: 'film.mp4', type: 'video/mp4', base64: await record(page, 6) }])
  await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  const sent = () => server.own(query => query('select id from messages'))
  // The row on the server is waited for, so that the reload below cannot cut off the sending.
  await expect.poll(async () => (await sent()).length).toBe(1)
  // The address it was sent from ends with the page, and the new one is late.
  const kept = () => page.evaluate(() => Object.entries(localStorage).join())
  // The kept chat has to hold the blob address before the reload, or the page would not come back
  // with an address that has ended.
  await expect.poll(kept).toMatch(/velmo\.cache\.chat\..*"url":"blob:/)
  // A handler that neither continues nor answers leaves the request hanging, so the reloaded page
  // has to begin with what it kept.
  await page.route('**/sb/rest/**', () => {})
  await page.reload()

  let links = 0
  let works = true
  await page.route('**/v1/links', route => {
    links += 1
    return route.continue()
  })
  // The value of works is looked up at each request, so setting it to false later turns every
  // further fetch of the film into a 403 without a new route.
  await page.route('**/f/**', route => (works ? route.continue() : route.fulfill({ status: 403 })))
  await page.getByRole('button', { name: 'Play', exact: true }).click()
  const film = page.locator('dialog video')
  const now = () =>
    film.evaluate(film => {
      const { currentTime, paused, error } = film as HTMLVideoElement
      return { at: currentTime, runs: !paused && !error }
    })
  // Past second 2 a film that started over from 0 would miss the tolerance of one second checked
  // below.
  await expect.poll(async () => (await now()).at).toBeGreaterThan(2)
  // Links fetched to get the film going are not part of the count.
  links = 0
  const { at } = await now()
  // Left without await on purpose: the promise resolves at the next seek, which comes only after
  // the error is dispatched. Listening afterwards could miss it.
  const goesOn = film.evaluate(
    film =>
      new Promise<number>(done => {
        const tell = () => done((film as HTMLVideoElement).currentTime)
        film.addEventListener('seeked', tell, { once: true })
      }),
  )
  await film.dispatchEvent('error')
  expect(Math.abs((await goesOn) - at)).toBeLessThan(1)
  expect(links).toBe(1)
  await expect.poll(async () => (await now()).runs).toBe(true)

  // The film has to play on for more than a second before the next error, which shows that the new
  // link really works and not just that a seek took place.
  await expect.poll(async () => (await now()).at).toBeGreaterThan(at + 1)
  works = false
  await film.dispatchEvent('error')
  await page.getByText('This video cannot be played').waitFor()
  // One link for the first error and three for the second: the link spent on the recovery does not
  // shorten the later row of tries.
  expect(links).toBe(1 + 3)
  await server.close()
})

test('of five GIFs four play, one sounds until something opens, and all rest while something is recorded', async () => {
  const page = await openApp({ path: '/workspace?panel=films', height: 1600 })
  const clips = page.locator('article video, [class*=video] video')
  const running = () =>
    clips.evaluateAll(all => (all as HTMLVideoElement[]).filter(({ paused }) => !paused).length)
  const heard = () =>
    clips.evaluateAll(all => (all as HTMLVideoElement[]).filter(({ muted }) => !muted).length)
  await expect.poll(running).toBe(4)
  // The oldest has its play button, the others their sounds.
  const sound = page.getByRole('button', { name: 'Turn sound on' })
  await expect.poll(() => sound.count()).toBe(4)
  await sound.nth(0).click()
  // Locators are resolved anew at each click, so this lands on another clip whether or not the
  // first button has changed its name. Still one clip at most may be unmuted.
  await sound.nth(1).click()
  expect([await running(), await heard()]).toEqual([4, 1])
  await page.getByText('A film that can’t be played').click()
  await expect.poll(heard).toBe(0)
  await page.keyboard.press('Escape')
  await page.getByText('Record for 3 seconds').click()
  // The zero must be seen while the recording lasts. After it the four start again with no press
  // from the test.
  await expect.poll(running).toBe(0)
  await expect.poll(running).toBe(4)
})

/** The path of a file that says where it was taken. */
function makeFilm(seconds: number) {
  // A new folder for each call keeps films of the same name apart.
  const path = join(mkdtempSync(join(tmpdir(), 'velmo-films-')), 'film.mp4')
  // This string is split at spaces, so nothing in it may contain one. The path is passed
  // separately for that reason.
  const film = `-v error -f lavfi -i testsrc=s=160x90:d=${seconds} -pix_fmt yuv420p -movflags use_metadata_tags`
  // A missing ffmpeg or a failed run throws here, which ends the test before a page is given a
  // broken film.
  execFileSync('ffmpeg', ['-y', ...film.split(' '), '-metadata', 'location=+43.2567+076.9286/', path])
  return path
}

test('Space pauses a film also after a press on its track, and the arrows go by five seconds', async () => {
  const page = await openApp({ path: '/chats?chat=c-velmo' })
  await writingIn(page).waitFor()
  const base64 = readFileSync(makeFilm(60)).toString('base64')
  await dropFiles(page, [{ name: 'film.mp4', type: 'video/mp4', base64 }])
  await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('button', { name: 'Play', exact: true }).click()
  const film = page.locator('dialog video')
  const now = () =>
    film.evaluate(film => [(film as HTMLVideoElement).currentTime, (film as HTMLVideoElement).paused])
  await expect.poll(async () => (await now())[0]).toBeGreaterThan(0)
  // A click lands in the middle of the slider, near second 30 of 60, which leaves room for the
  // jumps in both directions.
  await page.getByRole('slider').click()
  // As on a slow line, where what was jumped to has yet to load.
  await film.dispatchEvent('waiting')
  await page.keyboard.press('Space')
  await expect.poll(async () => (await now())[1]).toBe(true)
  // Read while paused, so playback adds nothing to the differences. Two presses to the right make
  // 10 and one to the left brings it back to 5, each within half a second.
  const [middle] = await now()
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowRight')
  await expect.poll(async () => Number((await now())[0]) - Number(middle)).toBeCloseTo(10, 0)
  await page.keyboard.press('ArrowLeft')
  await expect.poll(async () => Number((await now())[0]) - Number(middle)).toBeCloseTo(5, 0)
  await page.keyboard.press('Space')
  await expect.poll(async () => (await now())[1]).toBe(false)
})

test('a film tells nobody where it was taken: in a chat, in the profile and in a secret chat', async () => {
  const server = await startTestServer()
  const [ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const path = makeFilm(3)
  const taken = readFileSync(path)

  const [mine, theirs] = await Promise.all([
    openOnline(server, ann, { path: `/chat/${chat}` }),
    openOnline(server, bob, { path: `/chat/${chat}` }),
  ])
  // The wait for the chooser begins before the press, since an event that fires earlier would be
  // missed. Downloads below are awaited in the same order.
  const pick = async (press: () => Promise<void>) => {
    const chooser = mine.waitForEvent('filechooser')
    await press()
    await (await chooser).setFiles(path)
  }
  await writingIn(mine).waitFor()
  await dropFiles(mine, [{ name: 'film.mp4', type: 'video/mp4', base64: taken.toString('base64') }])
  await mine.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  const saving = theirs.waitForEvent('download')
  await theirs.getByRole('button', { name: 'Save the video' }).click()
  const copies = [readFileSync(await (await saving).path())]

  await mine.goto(`${server.url}/profile`)
  await mine.getByRole('button', { name: 'Add a photo or video' }).click()
  await pick(() => mine.getByRole('button', { name: 'Photo or video from gallery' }).click())
  const gallery = () =>
    good(bob.db.rpc('avatar_list', { p_user: ann.id })) as Promise<{ video_path: string }[]>
  await expect.poll(async () => (await gallery()).length).toBe(1)
  // The stored file is fetched by the test itself, so these are the bytes anyone with the public
  // address gets.
  const shown = bob.db.storage.from('velmo-avatars').getPublicUrl((await gallery())[0]!.video_path)
    .data.publicUrl
  copies.push(Buffer.from(await (await fetch(shown)).arrayBuffer()))

  await mine.goto(`${server.url}/person/${bob.id}`)
  await mine.getByRole('button', { name: 'More' }).click()
  await mine.getByRole('button', { name: 'Secret chat' }).click()
  await mine.getByRole('button', { name: 'Start', exact: true }).click()
  await mine.getByText('Waiting for Bob Ray').waitFor()
  await theirs.goto(`${server.url}/chats`)
  await theirs.getByTestId('secret-row-request').click()
  await theirs.getByRole('button', { name: 'Accept', exact: true }).click()
  await mine.getByTestId('secret-input').waitFor()
  await mine.getByRole('button', { name: 'File', exact: true }).click()
  await pick(() => mine.getByRole('button', { name: 'File', exact: true }).last().click())
  const received = theirs.getByRole('button', { name: /^film\.mp4/ })
  await received.waitFor()
  // Before the file is there a press only fetches it. Then the server has none.
  const kept = () => server.own(query => query("select from app.stored_files where bucket = 'secret-files'"))
  await expect.poll(async () => (await kept()).length).toBe(0)
  const secret = theirs.waitForEvent('download')
  await received.click()
  copies.push(readFileSync(await (await secret).path()))

  // Shows that the source does carry the place. Without it the checks below could pass on a film
  // that never had one.
  expect(taken.includes('+43.2567')).toBe(true)
  for (const copy of copies) {
    // The length must stay the same: an MP4 refers to its frames by their offset in the file, so
    // bytes taken out ahead of them would shift them all.
    expect([copy.length, copy.includes('+43.2567'), copy.includes('loci')]).toEqual([
      taken.length,
      false,
      false,
    ])
    // A copy must also still play. It is muted because browsers may refuse to start sound without
    // a press.
    const seconds = await theirs.evaluate(async base64 => {
      const film = Object.assign(document.createElement('video'), { muted: true })
      film.src = URL.createObjectURL(await (await fetch(`data:video/mp4;base64,${base64}`)).blob())
      await film.play()
      return film.duration
    }, copy.toString('base64'))
    expect(seconds).toBeCloseTo(3, 1)
  }
  await server.close()
})
