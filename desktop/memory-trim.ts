import type { BrowserWindow, WebContents } from 'electron'
import { passedSince } from '@/lib/timers'
import type { Shell } from './shell'

const TRIM_EVERY_MS = 300_000
const TEST_EVERY_MS = 60_000
const AWAY_AFTER_S = 60

/**
 * Gives the page's memory back while nobody looks: over a day it grows by hundreds of megabytes of decoded
 * pictures and discarded layout that the engine drops only under pressure.
 */
export function trimRenderer(shell: Shell, window: BrowserWindow) {
  if (shell.testRun) return
  let last = Date.now()
  let running = false
  const tests = setInterval(async () => {
    if (running || shell.inCall || window.isDestroyed() || window.webContents.isDestroyed()) return
    if (passedSince(last) < TRIM_EVERY_MS) return
    if (window.isFocused() && shell.host.powerMonitor.getSystemIdleTime() < AWAY_AFTER_S) return
    running = true
    last = Date.now()
    await trim(window.webContents).catch(() => {})
    running = false
  }, TEST_EVERY_MS)
  window.on('closed', () => clearInterval(tests))
}

async function trim({ debugger: channel }: WebContents) {
  // Open developer tools hold the channel; it is theirs to close.
  const own = !channel.isAttached()
  if (own) channel.attach('1.3')
  try {
    for (const step of ['enable', 'collectGarbage', 'disable'])
      await channel.sendCommand(`HeapProfiler.${step}`)
    await channel.sendCommand('Memory.simulatePressureNotification', { level: 'critical' })
  } finally {
    if (own && channel.isAttached()) channel.detach()
  }
}
