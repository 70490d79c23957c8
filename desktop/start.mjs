import { build, ensurePackages, run } from '../scripts/ensure.mjs'
import { serve } from '../scripts/serve.mjs'
import { isOpen, tellThatOpen } from './open-window.mjs'

ensurePackages()
// A build would take away the files that the open window asks for next. The host hands it the link.
if (await isOpen()) console.log('Velmo is open already, so nothing is built anew.')
else {
  const { env } = process
  if (!env.VELMO_BACKEND_URL) {
    // The demo's maps and GIFs. A second start finds the port taken and uses what the first one serves.
    const port = Number(env.PORT) || 4193
    await serve({ port }).catch(error => {
      if (error.code !== 'EADDRINUSE') throw error
    })
    env.VELMO_TILES_URL ??= `http://localhost:${port}/tiles`
    env.VELMO_TOOLS_URL ??= `http://localhost:${port}/sticker-tools`
  }
  build()
  run('desktop/build.mjs')
  tellThatOpen()
}
await import('./host/run.mjs')
