import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const server = `http://localhost:${process.env.PORT || 4174}`
const own = { target: server, ws: true }
const paths = ['/sb/', '/v1/', '/f/', '/lk/', '/tiles/', '/sticker-tools/', '/media/']

/** `--mode online`: a build that the server serves, and a page under development that reaches the running one. */
export const online = (): Plugin => ({
  name: 'velmo-online',
  config: (_, { mode }) =>
    mode === 'online'
      ? {
          build: { outDir: fileURLToPath(new URL('../build/online', import.meta.url)) },
          server: { proxy: Object.fromEntries(paths.map(path => [path, own])) },
        }
      : undefined,
})
