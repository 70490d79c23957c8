import { join } from 'node:path'
import { createServer } from 'vite'
import { root } from '../scripts/ensure.mjs'

/** Loads a part of the server from its source. The loader stays, as some parts load others with their first use. */
export async function load(file) {
  const vite = await createServer({
    configFile: false,
    root,
    logLevel: 'error',
    // What the interface shares with the server names its own modules so.
    resolve: { alias: { '@': `${root}interface/src` } },
    appType: 'custom',
    optimizeDeps: { noDiscovery: true },
    server: { middlewareMode: true, watch: null, ws: false },
  })
  return vite.ssrLoadModule(join(root, file))
}
