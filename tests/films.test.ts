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
    for (let n = 0; n < seconds * 10; n++) {
      context.fillStyle = `hsl(${n * 12} 70% 45%)`
      context.fillRect(0, 0, 160, 90)
      await new Promise(done => setTimeout(done, 100))
    }
    await new Promise(done => {
      recorder.onstop = done
      recorder.stop()
    })
    const bytes = new Uint8Array(await new Blob(parts).arrayBuffer())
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
  await expect.poll(async () => (await sent()).length).toBe(1)
  await page.getByRole('button', { name: 'Save the video' }).waitFor()
  await page.reload()

  let links = 0
  let works = true
  await page.route('**/v1/links', route => {
    links += 1
    return route.continue()
  })
  await page.route('**/f/**', route => (works ? route.continue() : route.fulfill({ status: 403 })))
  await page.getByRole('button', { name: 'Play', exact: true }).click()
  const film = page.locator('dialog video')
  const now = () =>
    film.evaluate(film => {
      const { currentTime, paused, error } = film as HTMLVideoElement
      return { at: currentTime, runs: !paused && !error }
    })
  await expect.poll(async () => (await now()).at).toBeGreaterThan(2)
  links = 0
  const { at } = await now()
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

  await expect.poll(async () => (await now()).at).toBeGreaterThan(at + 1)
  works = false
  await film.dispatchEvent('error')
  await page.getByText('This video cannot be played').waitFor()
  expect(links).toBe(1 + 3)
  await server.close()
})

test('of five GIFs four play, one sounds, and all rest while something is recorded', async () => {
  const page = await openApp({ path: '/workspace?panel=films', height: 1600 })
  const clips = page.locator('article video, [class*=video] video')
  const running = () =>
    clips.evaluateAll(all => (all as HTMLVideoElement[]).filter(({ paused }) => !paused).length)
  const heard = () =>
    clips.evaluateAll(all => (all as HTMLVideoElement[]).filter(({ muted }) => !muted).length)
  await expect.poll(running, { timeout: 15_000 }).toBe(4)
  // The oldest has its play button, the others their sounds.
  const sound = page.getByRole('button', { name: 'Turn sound on' })
  await expect.poll(() => sound.count()).toBe(4)
  await sound.nth(0).click()
  await sound.nth(1).click()
  expect([await running(), await heard()]).toEqual([4, 1])
  await page.getByText('Record for 3 seconds').click()
  await expect.poll(running).toBe(0)
  await expect.poll(running).toBe(4)
})
