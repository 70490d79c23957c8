import { fileURLToPath } from 'node:url'
import { vi } from 'vitest'
import type { BrowserWindow } from './host/browser-window'
import { standIn } from './host/electron'
import { createShell, type Shell } from './shell'

// Without a listener the last window's end would end the test's process.
standIn.app.on('window-all-closed', () => {})

/** The shell on any system, with windows but no pages behind them. Use it with vitest's false clock. */
export function openShell(platform: NodeJS.Platform) {
  const folder = fileURLToPath(new URL('icons', import.meta.url))
  if (!standIn.app.isReady()) standIn.app.becomeReady()
  return createShell({ host: standIn as unknown as Shell['host'], platform, folder, testRun: false })
}

export const standInWindow = (shell: Shell) => shell.mainWindow as unknown as BrowserWindow

/** What the shell tells the page and loads into it from now on. */
export function followPage(shell: Shell) {
  const { webContents } = standInWindow(shell)
  const sent: unknown[][] = []
  const loads: string[] = []
  vi.spyOn(webContents, 'send').mockImplementation(async (...message) => void sent.push(message))
  vi.spyOn(webContents, 'reload').mockImplementation(() => void loads.push('reload'))
  vi.spyOn(webContents, 'loadURL').mockImplementation(async address => void loads.push(address))
  const loading = vi.spyOn(webContents, 'isLoadingMainFrame').mockReturnValue(false)
  const take = <T>(list: T[]) => list.splice(0)
  return { sent: () => take(sent), loads: () => take(loads), loading, webContents }
}
