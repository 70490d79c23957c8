// What a request brings and what an answer holds, for every area of the gateway.
import type { IncomingMessage } from 'node:http'
import { isIP } from 'node:net'
import type { Person } from './database'
import { notSignedIn, Refusal, refuse } from './refusal'
import type { Tokens } from './tokens'
import { inTurn } from './turns'

export type Answer = {
  status: number
  headers?: Record<string, string>
  json?: unknown
  /** Nothing has changed, so nobody need hear of it. */
  quiet?: boolean
  /** JSON as the database wrote it. */
  text?: string
  html?: string
  bytes?: Buffer
  /** A file on the disk, or the part of it that was asked for. */
  file?: { path: string; start: number; end: number }
}

export type Request = {
  method: string
  path: string
  query: URLSearchParams
  headers: Record<string, string>
  /** The bytes as they come, for what is too large to be held. */
  stream: IncomingMessage
  /** Aborted when nobody waits for the answer any more; the reason is "lost" when they didn't get it. */
  gone: AbortSignal
  /** Where the request comes from, as `sourceOf` tells it. */
  address: string
  /** Who asks; refused without a valid token. */
  person: () => Person
  json: () => Promise<unknown>
  /** `silentMs`: after so long without a byte the request is over. */
  bytes: (limit?: number, silentMs?: number) => Promise<Buffer>
}

export function personOf(token: string, tokens: Tokens): Person | null {
  const claims = tokens.read(token)
  if (claims?.role !== 'authenticated') return null
  return { id: String(claims.sub), session: String(claims.session_id) }
}

/** An address of the new form stands for its network: one house has billions of them. */
export function networkOf(address: string): string {
  const old = /^(?:::ffff:)?(\d+(?:\.\d+){3})$/i.exec(address)?.[1]
  if (old || !isIP(address)) return old ?? address
  const [head = [], tail = []] = address.split('::').map(part => part.split(':').filter(Boolean))
  const whole = [...head, ...Array<string>(Math.max(0, 8 - head.length - tail.length)).fill('0'), ...tail]
  return whole
    .slice(0, 4)
    .map(group => Number.parseInt(group, 16).toString(16))
    .join(':')
}

/** `proxied`: all requests come through a proxy of ours, which adds the address that it saw as the last one. */
function sourceOf({ headers, socket }: IncomingMessage, proxied: boolean): string {
  const told =
    proxied &&
    String(headers['x-forwarded-for'] ?? '')
      .split(',')
      .at(-1)!
      .trim()
  return networkOf(told || (socket.remoteAddress ?? ''))
}

const KB = 1024
const LONGEST = { known: 4096 * KB, unknown: 64 * KB }
const SILENT_MS = 30_000
/** Lists and records of one request. In the database a million of them take a gigabyte. */
const MOST_NESTED = 200_000

function isCrowded(json: Buffer): boolean {
  let nested = 0
  for (let at = 0; at < json.length; at++) if (json[at] === 0x5b || json[at] === 0x7b) nested++
  return nested > MOST_NESTED
}

// Half-sent requests hold what has come of them.
const reading = inTurn(20, false)

export function readRequest(
  message: IncomingMessage,
  tokens: Tokens,
  gone: AbortSignal,
  proxied = false,
): Request {
  const url = new URL(message.url ?? '/', 'http://localhost')
  const headers = Object.fromEntries(
    Object.entries(message.headers).map(([name, value]) => [name, String(value)]),
  )
  const asker = () => personOf((headers.authorization ?? '').replace(/^Bearer /i, ''), tokens)

  async function read(limit: number, silentMs: number) {
    const tooLarge = () => refuse(413, '413', 'Payload too large')
    // Told before it comes, it gets an answer; what comes all the same only loses its line.
    if (Number(headers['content-length']) > limit) throw tooLarge()
    const parts: Buffer[] = []
    let size = 0
    message.socket?.setTimeout(silentMs)
    try {
      for await (const part of message) {
        size += part.length
        if (size > limit) throw tooLarge()
        parts.push(part)
      }
    } catch (error) {
      throw error instanceof Refusal ? error : refuse(408, '408', 'The request broke off')
    } finally {
      message.socket?.setTimeout(0)
    }
    return Buffer.concat(parts)
  }

  function bytes(limit?: number, silentMs = SILENT_MS) {
    const person = asker()
    const most = limit ?? (person ? LONGEST.known : LONGEST.unknown)
    return person ? reading(person.id, () => read(most, silentMs)) : read(most, silentMs)
  }

  return {
    method: message.method ?? 'GET',
    path: decodeURIComponent(url.pathname),
    query: url.searchParams,
    headers,
    stream: message,
    gone,
    address: sourceOf(message, proxied),
    person() {
      const person = asker()
      if (!person) throw notSignedIn()
      return person
    },
    async json() {
      const given = await bytes()
      if (!given.length) return undefined
      if (isCrowded(given)) throw refuse(413, '413', 'Payload too large')
      try {
        return JSON.parse(given.toString())
      } catch {
        throw refuse(400, 'PGRST102', 'Empty or invalid json')
      }
    },
    bytes,
  }
}

/** The browser saves the answer under this name instead of showing it. */
export const asDownload = (name: string) =>
  `attachment; filename*=UTF-8''${encodeURIComponent(name).replace(/['()*]/g, escape)}`
