import { config } from '@/lib/config'
import { passedSince } from '@/lib/timers'
import { logFailure, type Shell, sendToPage } from './shell'

const RESET_GAP_MS = 5000
const POLL_EVERY_MS = 3000
const REASON_LENGTH = 40

/**
 * Errors of a connection that died without anybody noticing. An aborted request isn't one, since a reset
 * causes it; nor is a missing network, where there is nothing to reset.
 */
const BROKEN_CONNECTION = new Set(
  [
    'NETWORK_CHANGED',
    'CONNECTION_RESET',
    'CONNECTION_CLOSED',
    'CONNECTION_ABORTED',
    'EMPTY_RESPONSE',
    'SSL_PROTOCOL_ERROR',
    'SSL_BAD_RECORD_MAC_ALERT',
    'HTTP2_PING_FAILED',
    'HTTP2_PROTOCOL_ERROR',
    'HTTP2_SERVER_REFUSED_STREAM',
    'QUIC_PROTOCOL_ERROR',
    'SOCKET_NOT_CONNECTED',
  ].map(error => `net::ERR_${error}`),
)

let resetAt = 0

/** Closes the page's connections and tells the page, which then reads again what failed. */
export async function resetConnections(shell: Shell, reason: string) {
  if (passedSince(resetAt) < RESET_GAP_MS) return
  resetAt = Date.now()
  // A reset would cut the call, whose own library reconnects by itself.
  if (!shell.inCall) {
    const { defaultSession } = shell.host.session
    await defaultSession.closeAllConnections().catch(error => logFailure('сброс соединений', error))
  }
  sendToPage(shell, 'velmo:network-reset', reason)
}

export const resetForPage = (shell: Shell, reason: unknown) =>
  resetConnections(shell, String(reason ?? '').slice(0, REASON_LENGTH) || 'page')

export function watchNetwork(shell: Shell) {
  const { net, powerMonitor, session } = shell.host
  powerMonitor.on('resume', () => resetConnections(shell, 'resume'))

  let online = net.isOnline()
  setInterval(() => {
    const before = online
    online = net.isOnline()
    if (online && !before) resetConnections(shell, 'online')
  }, POLL_EVERY_MS)

  const urls = [`https://${config.webHost}/*`, `wss://${config.webHost}/*`]
  session.defaultSession.webRequest.onErrorOccurred({ urls }, ({ error }) => {
    if (BROKEN_CONNECTION.has(error)) resetConnections(shell, error.slice('net::'.length))
  })
}
