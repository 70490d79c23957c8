// What a request brings and what an answer holds, for every area of the gateway.
import type { IncomingMessage } from 'node:http'
import type { Person } from './database'
import { notSignedIn, refuse } from './refusal'
import type { Tokens } from './tokens'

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
  /** Where the request comes from. */
  address: string
  /** Who asks; refused without a valid token. */
  person: () => Person
  json: () => Promise<unknown>
  bytes: (limit?: number) => Promise<Buffer>
}

export function personOf(token: string, tokens: Tokens): Person | null {
  const claims = tokens.read(token)
  if (claims?.role !== 'authenticated') return null
  return { id: String(claims.sub), session: String(claims.session_id) }
}

const megabyte = 1024 * 1024

export function readRequest(message: IncomingMessage, tokens: Tokens, gone: AbortSignal): Request {
  const url = new URL(message.url ?? '/', 'http://localhost')
  const headers = Object.fromEntries(
    Object.entries(message.headers).map(([name, value]) => [name, String(value)]),
  )

  async function bytes(limit = 4 * megabyte) {
    const parts: Buffer[] = []
    let size = 0
    for await (const part of message) {
      size += part.length
      if (size > limit) throw refuse(413, '413', 'Payload too large')
      parts.push(part)
    }
    return Buffer.concat(parts)
  }

  return {
    method: message.method ?? 'GET',
    path: decodeURIComponent(url.pathname),
    query: url.searchParams,
    headers,
    stream: message,
    gone,
    address: message.socket.remoteAddress ?? '',
    person() {
      const person = personOf((headers.authorization ?? '').replace(/^Bearer /i, ''), tokens)
      if (!person) throw notSignedIn()
      return person
    },
    async json() {
      const text = (await bytes()).toString()
      if (!text) return undefined
      try {
        return JSON.parse(text)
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
