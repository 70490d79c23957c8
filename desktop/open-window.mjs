// `npm run desktop` answers here while its window is open: unlike a file, a socket ends with its process.
import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { root } from '../scripts/ensure.mjs'

const name = `velmo-window-${createHash('sha256').update(root).digest('hex').slice(0, 12)}`
const windows = process.platform === 'win32'
const address = windows ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name)

export const isOpen = () =>
  new Promise(tell => {
    const asking = connect(address)
      .once('connect', () => asking.end(() => tell(true)))
      .once('error', () => tell(false))
  })

export function tellThatOpen() {
  // What a killed process left behind.
  if (!windows) rmSync(address, { force: true })
  createServer(asker => asker.on('error', () => {}).end())
    .on('error', () => {})
    .listen(address)
    .unref()
}
