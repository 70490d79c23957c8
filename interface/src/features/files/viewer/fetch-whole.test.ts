/*
 * Runs `fetchWhole` against a real local HTTP server that follows a script: `serve` gives each
 * request the next prepared answer and notes what was asked, and `get` starts a download from it.
 * `part` plays a server that resumes from a byte and may break the line. The tests compare the
 * joined bytes with `FILE` and the noted requests with the expected ranges, so both the result and
 * the way to it are checked.
 */
import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, it } from 'vitest'
import { DownloadBroken, emptyPartial, type FetchWholeOptions, fetchWhole } from './fetch-whole'

/**
 * The pattern repeats after 251 bytes, so byte 400 has the value 149 and not that of byte 0. A
 * rest joined at the wrong place therefore fails the comparison.
 */
const FILE = Uint8Array.from({ length: 1000 }, (_, n) => n % 251)

let server: Server | undefined
afterEach(() => {
  // `close` alone would leave a request that is still unanswered open, as with `silent`.
  server?.closeAllConnections()
  server?.close()
})

/** Each request gets the next answer, the last one from then on. */
async function serve(...answers: RequestListener[]) {
  const asked: string[] = []
  server = createServer((request, response) => {
    // Noted before the answer is picked: the first request makes the length 1 and takes answer 0.
    // With two answers, a third request takes answer 1 again.
    asked.push(request.headers.range ?? request.url!)
    answers[Math.min(asked.length, answers.length) - 1]!(request, response)
  })
  // Port 0 lets the system choose a free one, so the address can be read only after listening has
  // begun.
  await new Promise<void>(done => server!.listen(0, '127.0.0.1', done))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const get = (options: Partial<FetchWholeOptions> = {}) =>
    fetchWhole(`${url}/a`, {
      limit: 1000,
      backoff: () => 0,
      // The test's own: the page's request function needs a page.
      fetchImpl: fetch,
      ...options,
    })
  return { asked, get, url }
}

const status =
  (code: number): RequestListener =>
  (_, response) =>
    response.writeHead(code).end()

/** From the byte asked for; `cut` ends the line there, and `hides` the range. */
const part =
  ({ cut = 1000, hides = false } = {}): RequestListener =>
  ({ headers }, response) => {
    const from = Number(/\d+/.exec(headers.range ?? '')?.[0] ?? 0)
    // With the range hidden, the client has to add up the total itself: 400 received and a
    // `content-length` of 600 make 1000.
    const range = !hides && from ? { 'content-range': `bytes ${from}-999/1000` } : {}
    response.writeHead(from ? 206 : 200, { 'content-length': 1000 - from, ...range })
    // Destroyed only in the callback of the write, so that the bytes before the cut get out first.
    // The announced length is then not reached, which the client sees as a broken line.
    response.write(FILE.subarray(from, cut), () => cut < 1000 && response.destroy())
    if (cut === 1000) response.end()
  }

const ignoresRange: RequestListener = (_, response) => response.end(FILE)

it.each([
  ['says the range', part()],
  ['hides the range', part({ hides: true })],
  ['sends all of it again', ignoresRange],
])('takes a broken download up where it broke, from a server that %s', async (_, rest) => {
  const { asked, get } = await serve(part({ cut: 400 }), rest)
  const shares: number[] = []
  expect(await get({ onProgress: share => shares.push(share) })).toEqual(FILE)
  expect(asked).toEqual(['/a', 'bytes=400-'])
  expect([shares[0], shares.at(-1)]).toEqual([0.4, 1])
})

it('notices that the rest was cut short as well, and goes on from there the next time', async () => {
  // Bytes 400 to 699 arrive in the second answer. `partial` outlives the failed call, which is why
  // the next call asks from 700.
  const { asked, get } = await serve(part({ cut: 400 }), part({ cut: 700, hides: true }), part())
  const partial = emptyPartial()
  const broken = await get({ partial, attempts: 2 }).catch(error => error)
  expect(broken).toBeInstanceOf(DownloadBroken)
  expect(broken).toMatchObject({ received: 700, total: 1000 })
  expect(await get({ partial })).toEqual(FILE)
  expect(asked).toEqual(['/a', 'bytes=400-', 'bytes=700-'])
})

it('asks for a new link once the old one is refused', async () => {
  const { asked, get, url } = await serve(part({ cut: 400 }), status(403), part())
  const refused: boolean[] = []
  const refresh = async (_: string, was: boolean) => {
    refused.push(was)
    return was ? `${url}/b` : null
  }
  expect(await get({ refresh })).toEqual(FILE)
  // The first refresh follows a broken line, not a refusal, and its null keeps the old address.
  // The 403 then makes the second one true.
  expect([asked.length, refused]).toEqual([3, [false, true]])
})

const silent: RequestListener = () => {}
it.each([
  ['a missing file at once', status(404), 'HTTP 404', 1],
  ['a file above the limit at once', part(), 'too_big', 1],
  ['a refusal that stays', status(403), 'download broken at 0/?: HTTP 403', 4],
  ['a server in trouble', status(503), 'download broken at 0/?: HTTP 503', 4],
  ['silence', silent, 'download broken at 0/?: stalled', 4],
  ['an empty file', status(200), 'download broken at 0/?: unknown', 1],
])('gives up on %s', async (_, answer, message, requests) => {
  const { asked, get } = await serve(answer)
  await expect(get({ limit: 999, stallMs: 100 })).rejects.toThrow(message)
  expect(asked).toHaveLength(requests)
})
