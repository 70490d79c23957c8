import type { BrowserWindow } from 'electron'
import { trayImage } from './badges'
import type { Shell } from './shell'

/** The load event comes while the interface's root is still empty. */
const SETTLE_MS = 4000

// Faces for a few letters alone borrow the system's fonts, and a system may have none of them.
const READ_PAGE = `({
  origin: location.origin,
  root: !!document.getElementById('root'),
  text: document.body.innerText.slice(0, 80),
  rtc: typeof RTCPeerConnection,
  media: !!navigator.mediaDevices,
  secure: isSecureContext,
  lang: navigator.languages,
  titleBar: document.querySelector('[data-velmo-titlebar]')?.offsetHeight ?? 0,
  fontErrors: [...document.fonts]
    .filter(font => font.status === 'error' && font.unicodeRange === 'U+0-10FFFF')
    .map(font => font.family),
})`

/** Ends the test run with one line: whether the interface loaded, and what it found there. */
export function reportLoad(shell: Shell, { webContents }: BrowserWindow) {
  const { app } = shell.host
  const csp: string[] = []
  const fail = (...reason: unknown[]) => {
    console.log('НЕ ЗАГРУЗИЛОСЬ', ...reason)
    app.exit(1)
  }
  webContents.on('did-fail-load', (_, code, description) => fail(code, description))
  webContents.on('render-process-gone', (_, { reason, exitCode }) => fail('рендер упал', reason, exitCode))
  webContents.on('console-message', ({ message }) => {
    if (/content security policy/i.test(message)) csp.push(message.slice(0, 200))
  })
  webContents.once('did-finish-load', () => {
    setTimeout(async () => {
      const page = await webContents.executeJavaScript(READ_PAGE).catch(fail)
      if (!page) return
      const tray = !!shell.tray && !shell.tray.isDestroyed() && !trayImage(shell, 0).isEmpty()
      const host = process.versions.electron ?? ''
      console.log('ЗАГРУЗИЛОСЬ', JSON.stringify({ ...page, tray, host, csp }))
      app.exit(0)
    }, SETTLE_MS)
  })
}
