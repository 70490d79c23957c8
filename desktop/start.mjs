import { ensurePackages, run } from '../scripts/ensure.mjs'
import { serve } from '../scripts/serve.mjs'

ensurePackages()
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
run('npx', ['vite', 'build', '--logLevel', 'warn'])
run(process.execPath, ['desktop/build.mjs'])
await import('./host/run.mjs')
