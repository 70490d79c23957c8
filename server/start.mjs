/*
 * Checks or prepares what the server needs, builds the interface, then loads and runs the server
 * until a signal closes it. `load.mjs` is imported only after `ensurePackages`, which must come
 * first.
 */
import { build, ensurePackages, ensurePort, ensureUnix, stop } from '../scripts/ensure.mjs'
import { ensurePostgres, ensureStickerTools } from './ensure.mjs'

ensureUnix()
await ensurePort(Number(process.env.PORT) || 4174, 'localhost')
ensurePackages()
ensurePostgres()
ensureStickerTools()
build('--mode', 'online')

const { load } = await import('./load.mjs')
try {
  const main = await load('server/main.ts')
  const close = await main.default(process.argv.slice(2))
  const end = () => close().finally(() => process.exit(0))
  process.once('SIGINT', end)
  process.once('SIGTERM', end)
} catch (error) {
  if (!error.advice) throw error
  stop(error.message)
}
