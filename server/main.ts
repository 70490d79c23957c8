import { fileURLToPath } from 'node:url'
import { ensurePort } from '../scripts/ensure.mjs'
import { disk } from './disk'
import { openKept } from './kept'
import { openPageHost, toTryApps } from './page-host'
import { runBot } from './sample-bot'
import { accessCode, isSeeded, sampleBot, seed } from './seed'
import { people } from './seed-acts'
import { startServer } from './server'
import { makeStaff } from './staff'

/**
 * `npm run server`: keeps its data until it's asked for `--fresh`; `--test` lets others break it on demand, and
 * `--staff quietfox` gives somebody the rights of staff.
 */
export default async function main(options: string[]) {
  const port = Number(process.env.PORT) || 4174
  // A server that came first meanwhile may be using the data that is about to go.
  await ensurePort(port, 'localhost')
  const copy = await openKept({ fresh: options.includes('--fresh') })
  const server = await startServer(copy, {
    port,
    // The page under development has another port.
    pages: (process.env.VELMO_PAGES ?? 'http://localhost:4173').split(' '),
    control: options.includes('--test'),
    scanner: process.env.VELMO_SCANNER,
    grants: process.env.VELMO_REVIEW !== 'on',
    mirror: process.env.VELMO_MIRROR_URL,
    translator: process.env.VELMO_TRANSLATE_URL,
    speech: process.env.VELMO_SPEECH_URL,
    proxied: process.env.VELMO_PROXY === 'on',
  })
  await server.own(async query => {
    if (!(await isSeeded(query))) await seed(query, disk(copy.files))
    if (options.includes('--staff')) await makeStaff(query, options[options.indexOf('--staff') + 1])
  })
  const bot = new AbortController()
  const ended = (error: Error) => {
    if (!bot.signal.aborted) console.error('The sample bot has ended:', error.message)
  }
  const token = (await server.own(sampleBot).catch(ended)) ?? undefined
  const interfaceAt = fileURLToPath(new URL('../build/online', import.meta.url))
  const pageHost = await openPageHost({ port: port + 10, interfaceAt, token })
  const apps = pageHost ? `${pageHost.url}/apps` : undefined
  if (token) void runBot(`${server.url}/botapi`, token, bot.signal, apps).catch(ended)
  const ids = Object.entries(people).map(([id, name]) => `  ${id.padEnd(12)}${name}`)
  console.log(`
Velmo is open at ${server.url}. Sign in as one of

${ids.join('\n')}

with the access code "${accessCode}". Two people are two browsers, or a private window.
${pageHost ? toTryApps(pageHost.url) : ''}`)
  return async () => {
    bot.abort()
    await pageHost?.close()
    await server.close()
    await copy.close()
  }
}
