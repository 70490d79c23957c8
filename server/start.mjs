import { ensurePackages, run } from '../scripts/ensure.mjs'
import { ensurePostgres, ensureStickerTools } from './ensure.mjs'

ensurePackages()
ensurePostgres()
ensureStickerTools()
run('npx', ['vite', 'build', '--mode', 'online', '--logLevel', 'warn'])

const { load } = await import('./load.mjs')
try {
  const main = await load('server/main.ts')
  const close = await main.default(process.argv.slice(2))
  const end = () => close().finally(() => process.exit(0))
  process.once('SIGINT', end)
  process.once('SIGTERM', end)
} catch (error) {
  if (error.code !== 'EADDRINUSE' && !error.advice) throw error
  console.error(
    error.advice ? error.message : 'That port is taken. Choose another one: PORT=4180 npm run server',
  )
  process.exit(1)
}
