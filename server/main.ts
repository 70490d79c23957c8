import { copyDatabase } from './cluster'
import { accessCode, isSeeded, people, seed } from './seed'
import { startServer } from './server'

/** `npm run server`: keeps its data until it's asked for `--fresh`; `--test` lets others break it on demand. */
export default async function main(options: string[]) {
  const copy = await copyDatabase({ kept: true, fresh: options.includes('--fresh') })
  const server = await startServer(copy, {
    port: Number(process.env.PORT) || 4174,
    control: options.includes('--test'),
  })
  await server.own(async query => {
    if (!(await isSeeded(query))) await seed(query)
  })
  const ids = Object.entries(people).map(([id, name]) => `  ${id.padEnd(12)}${name}`)
  console.log(`
The server answers at ${server.url}. Sign in as one of

${ids.join('\n')}

with the access code "${accessCode}". The interface finds it with

  VELMO_BACKEND_URL=${server.url}/sb
  VELMO_BACKEND_KEY=${server.key}
  VELMO_FILES_URL=${server.url}
  VELMO_ACCOUNTS_DOMAIN=${server.accountsDomain}
`)
  return async () => {
    await server.close()
    await copy.close()
  }
}
