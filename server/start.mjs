import { join } from 'node:path'
import { ensurePackages, root } from '../scripts/ensure.mjs'
import { ensurePostgres } from './ensure.mjs'

ensurePackages()
ensurePostgres()

const { createServer } = await import('vite')
const vite = await createServer({
  configFile: join(root, 'vite.config.ts'),
  server: { middlewareMode: true, ws: false },
  appType: 'custom',
  logLevel: 'error',
})
try {
  const { default: main } = await vite.ssrLoadModule(join(root, 'server/main.ts'))
  const close = await main(process.argv.slice(2))
  const end = () => close().finally(() => process.exit(0))
  process.once('SIGINT', end)
  process.once('SIGTERM', end)
} catch (error) {
  if (error.code !== 'EADDRINUSE') throw error
  console.error('That port is taken. Choose another one: PORT=4180 npm run server')
  process.exit(1)
}
