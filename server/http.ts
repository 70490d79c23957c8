// Requests in, answers out: origins, failures on demand, files in parts.
import { createReadStream } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream'
import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { Relay } from './calls/relay'
import type { Faults } from './faults'
import type { Live } from './live'
import type { Tokens } from './tokens'
import { type Answer, type Request, readRequest } from './web'

/**
 * The pattern is anchored at both ends, and after a local host only a port may follow. So
 * localhost with port 5173 passes, while localhost followed by a further domain does not.
 */
const origins =
  /^(https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?|app:\/\/velmo|https:\/\/velmo\.invalid)$/

/**
 * An origin that is not on the list is still served, but gets no headers, so a browser keeps the
 * answer from the page. The headers are set before anything is written, and `writeHead` adds to
 * them later, which is why refusals and failures carry them too.
 */
function allowOrigin({ headers }: Request, response: ServerResponse) {
  const { origin } = headers
  if (!origin || !origins.test(origin)) return
  response.setHeader('access-control-allow-origin', origin)
  response.setHeader('vary', 'origin')
  response.setHeader('access-control-expose-headers', 'content-range, content-length, date, retry-after')
  response.setHeader('access-control-allow-methods', 'GET, HEAD, POST, PUT, PATCH, DELETE')
  response.setHeader('access-control-allow-headers', headers['access-control-request-headers'] ?? '*')
  response.setHeader('access-control-allow-private-network', 'true')
  response.setHeader('access-control-max-age', '600')
}

const pack = promisify(gzip)
/** A shorter answer is there before it would be packed. */
const WORTH_PACKING = 64 * 1024

/**
 * A file goes first, then packed words, then bytes, html or plain words. Both ends of a file's
 * part are included: 0 to 99 makes 100 bytes. An empty file ends one before its start, which gives
 * a length of 0, and no stream is opened for it.
 */
async function send(
  response: ServerResponse,
  { status, headers, json, text, html, bytes, file }: Answer,
  request: Request,
) {
  if (file) {
    response.writeHead(status, { ...headers, 'content-length': String(file.end - file.start + 1) })
    if (request.method === 'HEAD' || file.end < file.start) return response.end()
    // A caller who leaves is no failure.
    return pipeline(createReadStream(file.path, { start: file.start, end: file.end }), response, () => {})
  }
  // This is only a default, as the answer's own headers are spread over it. Bytes that bring no
  // content-type would go out as JSON.
  const type = html === undefined ? 'application/json; charset=utf-8' : 'text/html'
  const words = json === undefined ? text : JSON.stringify(json)
  const packs =
    words && words.length > WORTH_PACKING && /\bgzip\b/.test(request.headers['accept-encoding'] ?? '')
  const content = packs ? await pack(words, { level: 1 }) : (bytes ?? html ?? words)
  response.writeHead(status, {
    'content-type': type,
    ...headers,
    ...(packs && { 'content-encoding': 'gzip' }),
  })
  return response.end(content)
}

/** What somebody erased of a sticker travels in one. */
const LONGEST_HEADERS = 512 * 1024
const LONGEST_ADDRESS = 16 * 1024

type Parts = {
  port: number
  /** See `sourceOf`. */
  proxied: boolean
  tokens: Tokens
  trouble: Faults
  channels: Live
  relay: Relay
  now: () => Date
  answer: (request: Request) => Promise<Answer>
}

export async function listen({ port, proxied, tokens, trouble, channels, relay, now, answer }: Parts) {
  async function serve(message: IncomingMessage, response: ServerResponse) {
    // A response closes after a full answer as well as when the caller leaves. The reason tells
    // the two apart for whoever listens to the signal.
    const gone = new AbortController()
    response.once('close', () => gone.abort(response.writableFinished ? 'answered' : 'lost'))
    const request = readRequest(message, tokens, gone.signal, proxied)
    const { method } = request
    allowOrigin(request, response)
    // By it people's devices know what time it is for everybody.
    response.setHeader('date', now().toUTCString())
    // An address of 16384 characters still passes, one more gets a 414.
    if (message.url!.length > LONGEST_ADDRESS) return response.writeHead(414).end()
    if (method === 'OPTIONS') return response.writeHead(204).end()
    // A fault may replace the answer, hold it back or lose it. Only the first keeps the request
    // from being carried out.
    const fault = await trouble.meet(`${method} ${message.url}`)
    if (fault.answer) return send(response, fault.answer, request)
    const given = await answer(request)
    // Anything but a read may have changed something, so the channels are flushed unless the
    // answer is quiet. Nobody waits for that, and it starts before a fault holds or drops the
    // answer.
    if (method !== 'GET' && method !== 'HEAD' && !given.quiet) void channels.flush()
    if (fault.holdMs) await pause(fault.holdMs)
    // The work is done by now, but the caller sees only a broken line.
    if (fault.loseAnswer) return response.destroy()
    return send(response, given, request)
  }

  // Large files may take their time, and a line stays open longer than anybody waits between two requests.
  const options = { requestTimeout: 0, keepAliveTimeout: 75_000, maxHeaderSize: LONGEST_HEADERS }
  // Once the headers are out the status can no longer change, so a late failure just ends the
  // answer.
  const http = createServer(options, (message, response) => {
    serve(message, response).catch(() => {
      if (!response.headersSent) response.writeHead(400)
      response.end()
    })
  })
  http.on('upgrade', (message, socket, head) => {
    // Nobody else listens by now, and a caller who has gone would end the server.
    socket.on('error', () => {})
    if (message.url?.startsWith('/sb/realtime/v1/websocket')) channels.connect(message, socket, head)
    else if (message.url?.startsWith('/lk/rtc?')) relay.connect(message, socket, head)
    else socket.destroy()
  })
  // Port 0 lets the system pick a free one, so the address is read from the server only after it
  // listens.
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject)
    http.listen(port, 'localhost', resolve)
  })

  return {
    url: `http://localhost:${(http.address() as AddressInfo).port}`,
    // `close` waits for open connections, so they are cut first.
    async close() {
      http.closeAllConnections()
      await new Promise(resolve => http.close(resolve))
    },
  }
}
