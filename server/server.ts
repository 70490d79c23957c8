// The gateway: one address for tables, functions, accounts, buckets, live channels and the file service.
import { randomBytes } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream'
import { accounts } from './accounts'
import { readCatalog } from './catalog'
import type { Copy } from './cluster'
import { openDatabase, type Row } from './database'
import { disk } from './disk'
import { type Fault, faults } from './faults'
import { files } from './files'
import { live } from './live'
import { isSqlError, Refusal, refuse, sqlRefusal } from './refusal'
import { storage } from './storage'
import { askTable, callRoutine } from './tables'
import { tokensOf } from './tokens'
import { type Answer, type Request, readRequest } from './web'

export type Settings = {
  url: () => string
  accountsDomain: string
  /** The life of an access token and of a link to a file. */
  tokenSeconds: number
  linkSeconds: number
}

export type ServerOptions = Partial<Omit<Settings, 'url'>> & {
  port?: number
  /** How often what falls due is looked for. */
  tickMs?: number
  /** Lets whoever reaches the server move its clock and break it, under `/test/`. */
  control?: boolean
}

/** Public by nature: it only tells the gateway's callers from strays. */
export const publicKey = 'velmo-local-public-key'

const origins =
  /^(https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?|app:\/\/velmo|https:\/\/velmo\.invalid)$/

function allowOrigin({ headers }: Request, response: ServerResponse) {
  const { origin } = headers
  if (!origin || !origins.test(origin)) return
  response.setHeader('access-control-allow-origin', origin)
  response.setHeader('vary', 'origin')
  response.setHeader('access-control-expose-headers', 'content-range, content-length, retry-after')
  response.setHeader('access-control-allow-methods', 'GET, HEAD, POST, PUT, PATCH, DELETE')
  response.setHeader('access-control-allow-headers', headers['access-control-request-headers'] ?? '*')
  response.setHeader('access-control-allow-private-network', 'true')
  response.setHeader('access-control-max-age', '600')
}

function send(response: ServerResponse, { status, headers, json, file }: Answer, head: boolean) {
  if (file) {
    const length = String(file.end - file.start + 1)
    response.writeHead(status, { ...headers, 'content-length': length })
    if (head || file.end < file.start) return response.end()
    // A caller who leaves is no failure.
    return pipeline(createReadStream(file.path, { start: file.start, end: file.end }), response, () => {})
  }
  response.writeHead(status, { 'content-type': 'application/json; charset=utf-8', ...headers })
  return response.end(json === undefined || head ? undefined : JSON.stringify(json))
}

export async function startServer(copy: Copy, options: ServerOptions = {}) {
  const database = openDatabase(copy)
  const { own } = database
  const secret = await own(async query => {
    const [kept] = await query('select value from app.secret')
    if (kept) return kept.value as string
    const value = randomBytes(32).toString('hex')
    await query('insert into app.secret values ($1)', [value])
    return value
  })
  const catalog = await own(readCatalog)
  const settings: Settings = {
    url: () => `http://localhost:${(http.address() as AddressInfo).port}`,
    accountsDomain: options.accountsDomain ?? 'accounts.velmo.example',
    tokenSeconds: options.tokenSeconds ?? 3600,
    linkSeconds: options.linkSeconds ?? 3600,
  }
  const tokens = tokensOf(secret)
  const stored = disk(copy.files)
  const trouble = faults(catalog)
  const channels = live(database, tokens, catalog)
  const people = accounts(database, tokens, settings)
  const buckets = storage(database, tokens, stored)
  const service = files(database, tokens, stored, settings)

  async function data(path: string, request: Request): Promise<Answer> {
    const person = request.person()
    const body = request.method === 'GET' || request.method === 'HEAD' ? undefined : await request.json()
    const asked = { ...request, body }
    const routine = /^rpc\/(\w+)$/.exec(path)?.[1]
    return database.as(person, query =>
      routine
        ? callRoutine(trouble.catalog(), query, routine, asked)
        : askTable(trouble.catalog(), query, path, asked),
    )
  }

  async function broadcast(request: Request): Promise<Answer> {
    const person = request.person()
    const { messages = [] } = ((await request.json()) ?? {}) as Row
    for (const { topic, event, payload } of messages) {
      await channels.broadcast(person, `realtime:${topic}`, { type: 'broadcast', event, payload })
    }
    return { status: 202 }
  }

  const control: Record<string, (body: Row) => unknown> = {
    fail: body => void trouble.fail(body as Fault),
    hide: body => void trouble.hide(...body.names),
    heal: () => trouble.clear(),
    cut: () => channels.cut(),
    clock: body => advance(body.ms),
    limit: body => limit(body.name, body.amount),
  }

  const areas: [prefix: string, answer: (rest: string, request: Request) => Promise<Answer>][] = [
    ['/sb/rest/v1/', data],
    ['/sb/auth/v1/', people.auth],
    ['/sb/functions/v1/', people.call],
    ['/sb/storage/v1/object/', buckets],
    ['/sb/realtime/v1/api/broadcast', (_, request) => broadcast(request)],
    ['/v1/', (rest, request) => service(`v1/${rest}`, request)],
    ['/f/', (rest, request) => service(`f/${rest}`, request)],
  ]
  if (options.control) {
    areas.push([
      '/test/',
      async (rest, request) => {
        if (!Object.hasOwn(control, rest)) throw refuse(404, '404', 'Not found')
        await control[rest]!(((await request.json()) ?? {}) as Row)
        return { status: 204 }
      },
    ])
  }

  async function answer(request: Request): Promise<Answer> {
    try {
      const area = areas.find(([prefix]) => request.path.startsWith(prefix))
      if (!area) throw refuse(404, '404', 'Not found')
      return await area[1](request.path.slice(area[0].length), request)
    } catch (error) {
      const refusal = isSqlError(error) ? sqlRefusal(error) : error
      if (refusal instanceof Refusal) return { status: refusal.status, json: refusal.body }
      console.error(error)
      return { status: 500, json: { code: 'XX000', message: 'Internal error', details: null, hint: null } }
    }
  }

  /** Files whose last use is gone leave the disk before their rows are forgotten. */
  async function bury() {
    const dead = await own(query => query('select file from app.dead_files limit 1000'))
    await Promise.all(dead.map(({ file }) => stored.remove(file)))
    if (dead.length) {
      await own(query =>
        query('delete from app.dead_files where file = any ($1)', [dead.map(({ file }) => file)]),
      )
    }
  }

  async function serve(message: IncomingMessage, response: ServerResponse) {
    const request = readRequest(message, tokens)
    allowOrigin(request, response)
    if (request.method === 'OPTIONS') return response.writeHead(204).end()
    const trick = request.path.startsWith('/test/')
      ? { loseAnswer: false }
      : await trouble.meet(`${request.method} ${message.url}`)
    if (trick.answer) {
      const { html, ...rest } = trick.answer
      if (html === undefined) return send(response, rest, false)
      return response.writeHead(rest.status, { ...rest.headers, 'content-type': 'text/html' }).end(html)
    }
    const given = await answer(request)
    if (request.method !== 'GET' && request.method !== 'HEAD') void channels.flush()
    if (trick.loseAnswer) return void response.destroy()
    send(response, given, request.method === 'HEAD')
  }

  // Large files may take their time, and a line stays open longer than anybody waits between two requests.
  const http = createServer({ requestTimeout: 0, keepAliveTimeout: 75_000 }, (message, response) => {
    serve(message, response).catch(() => {
      if (!response.headersSent) response.writeHead(400)
      response.end()
    })
  })
  http.on('upgrade', (message, socket, head) => {
    if (message.url?.startsWith('/sb/realtime/v1/websocket')) channels.connect(message, socket, head)
    else socket.destroy()
  })
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject)
    http.listen(options.port ?? 0, 'localhost', resolve)
  })

  async function tick() {
    await own(query => query('select app.tick()'))
    await channels.flush()
    await bury()
  }
  let ticking: Promise<unknown> | undefined
  const timer = setInterval(() => {
    ticking ??= tick()
      .catch(error => console.error('A tick failed:', error))
      .finally(() => {
        ticking = undefined
      })
  }, options.tickMs ?? 1000)

  /** Moves the server's clock forward; what falls due has happened when this returns. */
  async function advance(ms: number) {
    await own(query => query("update app.clock set shift = shift + $1 * interval '1 ms'", [ms]))
    await ticking
    await tick()
  }

  const limit = (name: string, amount: number) =>
    own(query => query('update app.limits set amount = $2 where name = $1', [name, amount]))

  return {
    /** The root of the file service, and with `/sb` the client library's address. */
    url: settings.url(),
    key: publicKey,
    accountsDomain: settings.accountsDomain,
    /** With the server's own rights, past every rule. */
    own,
    advance,
    limit,
    fail: trouble.fail,
    hide: trouble.hide,
    heal: trouble.clear,
    cutSockets: channels.cut,
    async close() {
      clearInterval(timer)
      await ticking
      await channels.close()
      http.closeAllConnections()
      await new Promise(resolve => http.close(resolve))
      await database.close()
    },
  }
}

export type Server = Awaited<ReturnType<typeof startServer>>
