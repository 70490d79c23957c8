import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Plugin } from 'vite'

const name = 'call-encryption.js'
const file = createRequire(import.meta.url).resolve('livekit-client/e2ee-worker')
const read = () => readFileSync(file, 'utf8').replace(/^\/\/# sourceMappingURL=.*$/m, '')

/** Puts the script that encrypts calls at the root of the page, where the media library's worker is started from. */
export const callWorker = (): Plugin => ({
  name: 'velmo-call-worker',
  configureServer(server) {
    server.middlewares.use(`/${name}`, (_, response) => {
      response.setHeader('Content-Type', 'text/javascript')
      response.end(read())
    })
  },
  generateBundle() {
    this.emitFile({ type: 'asset', fileName: name, source: read() })
  },
})
