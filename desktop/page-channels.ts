/*
 * Ties each channel of the page to the part of the shell that does the work. Messages without an
 * answer go through `onPage`, questions through `answerPage`, which checks the sender first.
 * `obeyPage` runs once for a host, since `ipcMain.handle` throws on a second handler for the same
 * channel.
 */
import type { IpcMainInvokeEvent } from 'electron'
import { showForCall } from './attention'
import { takeUnread } from './badges'
import { loadPressed, revealDownload } from './downloads'
import { resetForPage } from './network'
import { createSecretKeys } from './secret-keys'
import { fromPage, liveWindow, onPage, type Shell, setInCall } from './shell'

const LEAST_ZOOM = 0.25
const MOST_ZOOM = 5

/** Everything that the page may ask of the shell; each value is checked again here. */
export function obeyPage(shell: Shell) {
  onPage(shell, 'velmo:unread', count => takeUnread(shell, count))
  // Values arrive untyped, so whatever isn't exactly `true` counts as off.
  onPage(shell, 'velmo:in-call', on => setInCall(shell, on === true))
  onPage(shell, 'velmo:show', () => showForCall(shell))
  onPage(shell, 'velmo:content-protection', on => liveWindow(shell)?.setContentProtection(on === true))
  onPage(shell, 'velmo:reset-network', reason => resetForPage(shell, reason))
  onPage(shell, 'velmo:download-reveal', (path, { sender }) => {
    if (sender === liveWindow(shell)?.webContents) revealDownload(shell, path)
  })

  onPage(shell, 'velmo:file-link', address => loadPressed(shell, 'link', String(address)))

  // A foreign sender gets the channel's `refusal` as a normal answer, not a rejected promise.
  const answerPage = (
    channel: string,
    refusal: unknown,
    answer: (event: IpcMainInvokeEvent, ...values: unknown[]) => unknown,
  ) =>
    shell.host.ipcMain.handle(channel, (event, ...values) =>
      fromPage(event) ? answer(event, ...values) : refusal,
    )

  const keys = createSecretKeys(shell)
  answerPage('velmo:secret-key-get', null, (_, name) => keys.get(name))
  answerPage('velmo:secret-key-set', false, (_, name, value) => keys.set(name, value))
  answerPage('velmo:secret-key-remove', undefined, (_, name) => keys.remove(name))
  answerPage('velmo:set-zoom', false, ({ sender }, value) => {
    const factor = Number(value)
    // Written as a negation because of NaN: `Number('abc')` fails both comparisons and is refused,
    // while a test for too small or too large would let it through.
    if (!(factor >= LEAST_ZOOM && factor <= MOST_ZOOM)) return false
    sender.setZoomFactor(factor)
    return true
  })
}
