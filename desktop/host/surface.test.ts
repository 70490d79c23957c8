import { expect, test } from 'vitest'
import { DownloadItem } from './download-item'
import { standIn } from './electron'
import { hostInPage, LINE } from './page-script'
import { MEMBERS, subscribeToAll } from './surface'

test('the stand-in has every member and event that the shell uses', () => {
  const window = new standIn.BrowserWindow({ show: false })
  const { webContents } = window
  const image = standIn.nativeImage.createFromPath('')
  const tray = new standIn.Tray(image as never)
  const download = new DownloadItem('https://files.example/f/a')
  Object.assign(globalThis, { [LINE]: () => {}, navigator: {} })
  const inPage = hostInPage(LINE, 'linux')!.load('electron')
  // The named entries come after the spreads, so the window's own session replaces any entry
  // called session from there.
  const parts: Record<keyof typeof MEMBERS, object> = {
    ...standIn,
    ...inPage,
    browserWindow: window,
    webContents,
    frame: webContents.mainFrame,
    debugger: webContents.debugger,
    history: webContents.navigationHistory,
    session: webContents.session,
    webRequest: webContents.session.webRequest,
    download,
    tray,
    image,
    menu: standIn.Menu.buildFromTemplate([]),
  }
  // The in operator also finds inherited members, so class methods count.
  const missing = Object.entries(MEMBERS).flatMap(([part, members]) =>
    members
      .filter(member => !(member in parts[part as keyof typeof MEMBERS]))
      .map(member => `${part}.${member}`),
  )
  expect(missing).toEqual([])
  subscribeToAll({ host: standIn, window, tray, download } as unknown as Parameters<typeof subscribeToAll>[0])
  // Proves that an unknown event throws, without which the subscriptions above would prove
  // nothing.
  expect(() => webContents.on('no-such-event' as never, () => {})).toThrow()
})
