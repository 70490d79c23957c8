// `npm run bot -- <token>` brings a bot to life that somebody has made in the app.
import { join } from 'node:path'
import { ensurePackages, root } from '../scripts/ensure.mjs'

ensurePackages()
const [token] = process.argv.slice(2)
if (!token) {
  console.error('Give it a token that the app has issued: npm run bot -- 7000002:…')
  process.exit(1)
}
const { runnerImport } = await import('vite')
const options = { configFile: false, root, logLevel: 'error' }
const { module } = await runnerImport(join(root, 'server/sample-bot.ts'), options)
const port = Number(process.env.PORT) || 4174
const { VELMO_BOT_API: elsewhere } = process.env
const address = elsewhere ?? `http://localhost:${port}/botapi`
// The server opens its pages of bots there.
const apps = elsewhere ? undefined : `https://localhost:${port + 10}/apps`
const end = new AbortController()
process.once('SIGINT', () => end.abort())
console.log('The bot is awake. Ctrl+C ends it.')
await module.runBot(address, token, end.signal, apps).catch(error => {
  if (end.signal.aborted) return
  const isAway = error.cause?.code === 'ECONNREFUSED'
  if (isAway) console.error(`No Velmo answers at ${address}. Start one first: npm run server`)
  else console.error(error.status === 401 ? 'This token is no longer good.' : error.message)
  process.exitCode = 1
})
