// The pages of bots, on an address of their own: none may run on the interface's. A bot's maker would have such a host.
import { execFileSync } from 'node:child_process'
import { createHmac, timingSafeEqual } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const kept = at('../build/page-host')
const MOST_BYTES = 16_384

/** Made at the first start: browsers run such pages over https alone. */
function certificate() {
  if (!existsSync(kept)) {
    mkdirSync(at('../build'), { recursive: true })
    const made = mkdtempSync(`${kept}-`)
    const names = 'subjectAltName=DNS:localhost,IP:127.0.0.1'
    const wish = `req -x509 -newkey rsa:2048 -nodes -days 3650 -subj /CN=localhost -addext ${names}`
    try {
      execFileSync('openssl', [...wish.split(' '), '-keyout', 'key.pem', '-out', 'cert.pem'], {
        cwd: made,
        stdio: 'ignore',
      })
      renameSync(made, kept)
    } catch (error) {
      rmSync(made, { recursive: true, force: true })
      // Another start may have been quicker.
      if (!existsSync(kept)) throw error
    }
  }
  return { key: readFileSync(`${kept}/key.pem`), cert: readFileSync(`${kept}/cert.pem`) }
}

/** Whether the messenger has signed these launch data for the bot with this token. */
function isSigned(data: URLSearchParams, token: string): boolean {
  const lines = [...data].filter(([name]) => name !== 'hash').map(([name, value]) => `${name}=${value}`)
  const key = createHmac('sha256', 'WebAppData').update(token).digest()
  const wanted = createHmac('sha256', key).update(lines.sort().join('\n')).digest()
  const given = Buffer.from(data.get('hash') ?? '', 'hex')
  return given.length === wanted.length && timingSafeEqual(given, wanted)
}

function nameIn(data: URLSearchParams): string {
  try {
    const { first_name, last_name } = JSON.parse(data.get('user') ?? '')
    return [first_name, last_name].filter(part => typeof part === 'string' && part).join(' ')
  } catch {
    return ''
  }
}

async function textOf(request: IncomingMessage): Promise<string> {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of request) {
    size += part.length
    if (size > MOST_BYTES) return ''
    parts.push(part)
  }
  return Buffer.concat(parts).toString()
}

type Options = {
  port?: number
  /** The built interface, which has the script that the pages include. */
  interfaceAt: string
  /** The bot's; without one nothing counts as signed. */
  token?: string
}

/** What to do before the first mini-app: a browser says nothing of a frame whose certificate it doesn't know. */
export const toTryApps = (url: string) => `
For the pages of bots open ${url}/apps/demo/ once and accept the certificate.
`

const PAGES: Record<string, string> = { '/apps/demo/': 'demo.html', '/apps/rude/': 'rude.html' }

/** Null, with a word about the remedy, where it can't open. */
export async function openPageHost({ port = 0, interfaceAt, token }: Options) {
  let secrets: ReturnType<typeof certificate>
  try {
    secrets = certificate()
  } catch {
    console.warn('The pages of bots stay closed: they need the program “openssl”. Install it and start anew.')
    return null
  }
  const server = createServer(secrets, async (request, response) => {
    const [path = '/'] = (request.url ?? '/').split('?')
    const answer = (type: string, body: string | Buffer) =>
      response.writeHead(200, { 'Content-Type': type, 'Cache-Control': 'no-cache' }).end(body)
    try {
      if (PAGES[path]) answer('text/html; charset=utf-8', readFileSync(at(`pages/${PAGES[path]}`)))
      else if (path === '/web-app.js') answer('text/javascript', readFileSync(`${interfaceAt}/web-app.js`))
      else if (path === '/apps/demo/check' && request.method === 'POST') {
        const data = new URLSearchParams(await textOf(request))
        const said = { name: nameIn(data), signed: token !== undefined && isSigned(data, token) }
        answer('application/json', JSON.stringify(said))
      } else response.writeHead(404).end()
    } catch {
      if (!response.headersSent) response.writeHead(500)
      response.end()
    }
  })
  try {
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject)
      server.listen(port, '127.0.0.1', resolve)
    })
  } catch {
    console.warn(`The pages of bots stay closed: port ${port} is taken. Choose another one with PORT.`)
    return null
  }
  return {
    url: `https://localhost:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise<void>(closed => {
        server.close(() => closed())
        server.closeAllConnections()
      }),
  }
}
