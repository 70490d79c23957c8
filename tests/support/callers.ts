import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { Somebody, TestServer } from '../../server/testing'
import { newPerson } from './app'
import { openOnline, sessionOf } from './online'

declare global {
  interface Window {
    /** All that the camera, the microphone and the screen have given. */
    taken: MediaStreamTrack[]
    /** Breaks this page's line to the calls' room, for so long. */
    cutLine: (ms: number) => void
  }
}

/** On a busy machine one of two who share a camera may be left without a picture. */
let callers = 0

/** Opens the chat as somebody who has called before: after the first call of a device all are encrypted. */
export async function openCaller(server: TestServer, person: Somebody, chat: string, hasKey = true) {
  const storage = { ...sessionOf(person), ...(hasKey && { 'velmo.call-e2ee-allowed.v2': '1' }) }
  const context = await newPerson({ storage })
  await context.grantPermissions(['camera', 'microphone'])
  await context.addInitScript(own => {
    window.taken = []
    const { mediaDevices } = navigator
    const withOwnCamera = async (wish: MediaStreamConstraints) => {
      const cameras = (await mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'videoinput')
      // It measures depth, which no call transmits.
      cameras.splice(1, 1)
      const { deviceId } = cameras[own % cameras.length]!
      return { ...wish, video: { ...Object(wish.video), deviceId: { exact: deviceId } } }
    }
    for (const ask of ['getUserMedia', 'getDisplayMedia'] as const) {
      const real = mediaDevices[ask].bind(mediaDevices)
      mediaDevices[ask] = async (wish = {}) => {
        const stream = await real(ask === 'getUserMedia' && wish.video ? await withOwnCamera(wish) : wish)
        window.taken.push(...stream.getTracks())
        return stream
      }
    }
    const lines = new Set<WebSocket>()
    let cutUntil = 0
    window.cutLine = ms => {
      cutUntil = performance.now() + ms
      for (const line of lines) line.close()
    }
    window.WebSocket = class extends WebSocket {
      constructor(url: string | URL, protocols?: string | string[]) {
        const isRoom = String(url).includes('/lk/')
        super(isRoom && performance.now() < cutUntil ? 'ws://localhost:1' : url, protocols)
        if (isRoom) lines.add(this)
      }
    }
  }, callers++)
  const newest = async () => {
    const sql = 'select id from device_keys where user_id = $1 order by added_at desc limit 1'
    return (await server.own(query => query(sql, [person.id])))[0]?.id
  }
  const known = await newest()
  const page = await openOnline(server, person, { context, path: `/chat/${chat}` })
  // Over a picture the controls hide after a while: whatever is pressed then brings them back first.
  await page.addLocatorHandler(page.locator('[data-hidden]'), () => page.mouse.click(600, 400))
  await page.getByRole('button', { name: 'Voice call' }).waitFor()
  // Calls are sealed for the devices that are known by then.
  if (hasKey) await expect.poll(newest).not.toBe(known)
  return page
}

export const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/** Also while the controls hide. */
export const hangUp = (page: Page) =>
  page
    .getByRole('button', { name: 'End call', includeHidden: true })
    .evaluate((end: HTMLElement) => end.click())
export const says = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()
export const talking = (page: Page) => says(page, /^\d:\d\d$/)
