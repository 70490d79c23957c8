/*
 * Tests uploads and file links without a network. Whatever goes through `fetch` is answered by
 * `answer`, and the bytes handed to `putBytes` by `replies`; each test sets the ones it needs.
 * Time is fake, so the long waits between tries pass at once and the expiry of links can be
 * reached exactly. The links are remembered between calls, so they are forgotten after each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { BackendClient } from './client'
import { uploadToService } from './file-upload'
import { fileLinks, forgetAllFileLinks, liveFileUrl, serviceObject } from './files'

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs this function by
 * then.
 */
const put = vi.hoisted(() => vi.fn())
vi.mock('@/lib/net/upload', () => ({ putBytes: put }))

const session = { access_token: 'token' }
const refreshSession = vi.fn(async () => {})
const db = {
  auth: { getSession: async () => ({ data: { session } }), refreshSession },
} as unknown as BackendClient

/** What the service answers to each request, by its method and path. */
let answer: (request: string, body: { objects: string[] }) => [status: number, json: unknown]
const asked: string[] = []

beforeEach(() => {
  vi.useFakeTimers({ now: 1_800_000_000_000 })
  asked.length = 0
  vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit = {}) => {
    const request = `${method} ${new URL(address).pathname}`
    asked.push(request)
    // A GET brings no body, so an empty object is parsed in its place.
    const [status, json] = answer(request, JSON.parse(String(body ?? '{}')))
    return Response.json(json, { status })
  })
})
afterEach(() => {
  forgetAllFileLinks()
  put.mockReset()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const MB4 = 4 * 2 ** 20
const receipt = { receipt: 'r', object: 'o' }
const says = (status: number, json: object) => ({ status, text: JSON.stringify(json) })

async function upload(size: number) {
  const sent: unknown[] = []
  put.mockImplementation(async (_: string, bytes: Blob, { headers }) => {
    const offset = headers['upload-offset']
    // Only pieces carry an offset header; a request without one is noted as `whole`.
    sent.push(offset === undefined ? 'whole' : Number(offset))
    return replies(sent.length, Number(offset ?? 0), bytes.size)
  })
  const blob = new Blob([new Uint8Array(size)])
  // Both outcomes become text before the clock moves, so a failure is never an unhandled rejection
  // while time is advanced.
  const done = uploadToService({ conversation: 'c', kind: 'video', size, blob }, db).then(
    ({ receipt }) => receipt,
    ({ code, status }) => `${code} ${status}`,
  )
  // About 17 minutes, more than the worst case needs: three attempts with some 150 seconds of
  // waiting each, and 4.5 seconds between them.
  await vi.advanceTimersByTimeAsync(1_000_000)
  return { sent, end: await done }
}
let replies: (turn: number, offset: number, length: number) => { status: number; text: string }

/**
 * The piece that reaches the end gets the receipt, and an earlier one the offset to go on from.
 */
const arrives = (offset: number, length: number, size: number) =>
  offset + length === size ? says(201, receipt) : says(200, { offset: offset + length })

it('sends up to four megabytes at once and more in pieces', async () => {
  answer = () => [200, { url: 'https://files/up' }]
  replies = () => says(201, receipt)
  expect((await upload(MB4)).sent).toEqual(['whole'])
  replies = (_, offset, length) => arrives(offset, length, MB4 + 1)
  expect(await upload(MB4 + 1)).toEqual({ sent: [0, MB4], end: 'r' })
})

it('sends it whole where the service takes no pieces', async () => {
  answer = () => [200, { url: 'https://files/up' }]
  // The refusal of the first piece at offset 0 is the sign that the service takes none, so the
  // second request carries the whole file.
  replies = turn => (turn === 1 ? says(400, { code: 'size_mismatch' }) : says(201, receipt))
  expect(await upload(MB4 * 2)).toEqual({ sent: [0, 'whole'], end: 'r' })
})

it.each([
  ['finished though its answer was lost', { result: receipt }, [0, MB4], 'r'],
  ['to go on in the middle of a piece', { offset: MB4 + 5 }, [0, MB4, MB4 + 5], 'r'],
])('asks after a broken line, and finds the upload %s', async (_, found, sent, end) => {
  answer = request => [200, request.startsWith('GET') ? found : { url: 'https://files/up' }]
  replies = (turn, offset, length) =>
    turn === 2 ? { status: 0, text: '' } : arrives(offset, length, 2 * MB4)
  expect(await upload(2 * MB4)).toEqual({ sent, end })
})

it('gives up after nine silent tries, and begins anew twice', async () => {
  answer = () => [200, { url: 'https://files/up', offset: 0 }]
  replies = () => ({ status: 0, text: '' })
  const { sent, end } = await upload(MB4 * 2)
  // Nine tries in each of three attempts make 27. The service keeps telling offset 0, so no stall
  // is ever forgiven.
  expect([sent.length, end]).toEqual([27, 'network 0'])
})

it('gives up at once when the file is gone from the disk', async () => {
  answer = () => [200, { url: 'https://files/up', offset: 0 }]
  replies = () => ({ status: 0, text: '' })
  // With status 0 the piece is read again to tell a lost file from a broken line. This makes the
  // reading fail.
  const read = vi.spyOn(Blob.prototype, 'arrayBuffer').mockRejectedValue(new Error('NotReadableError'))
  // One request only: `file_gone` ends the piece loop and isn't repeated with a new address.
  expect(await upload(MB4 * 2)).toEqual({ sent: [0], end: 'file_gone 0' })
  read.mockRestore()
})

it('asks for a link once while it lives, and for a hundred at a time', async () => {
  // The service tells the expiry in seconds, while the clock counts milliseconds.
  const expires = Date.now() / 1000 + 120
  answer = (_, { objects }) => {
    const links = objects.map(id => [id, { url: `https://files/f/${id}.mp4`, expires }])
    return [200, { links: Object.fromEntries(links) }]
  }
  const ids = Array.from(
    { length: 250 },
    (_, n) => `${String(n).padStart(8, '0')}-aaaa-4aaa-8aaa-aaaaaaaaaaaa`,
  )
  // The empty name and the repeated one add nothing, so 250 objects take three requests: 100, 100
  // and 50.
  expect((await fileLinks([...ids, '', ids[0]!], false, db)).size).toBe(250)
  expect(asked).toHaveLength(3)
  // The object is found by its name alone, in whatever case and with an outdated token, so the
  // remembered link answers without a request.
  const old = `https://files/f/${ids[7]!.toUpperCase()}.MP4?token=old`
  expect(await liveFileUrl(old, db)).toBe(`https://files/f/${ids[7]}.mp4`)
  expect(await liveFileUrl('https://elsewhere/x.mp4', db)).toBeNull()
  expect(asked).toHaveLength(3)
  // 59 of the 120 seconds are left, and yet the link is asked for anew: one that is about to
  // expire is no longer handed out.
  vi.advanceTimersByTime(61_000)
  await liveFileUrl(old, db)
  expect(asked).toHaveLength(4)
})

it('knows its objects in a row by their names', () => {
  const id = '0a1b2c3d-aaaa-4aaa-8aaa-aaaaaaaaaaaa'
  // Spaces around it and capitals don't matter. Another ending or anything before `srv/` does, as
  // the next lines show.
  expect(serviceObject(` SRV/${id.toUpperCase()}.MP4 `)).toEqual({ id, ext: 'mp4' })
  expect([serviceObject(`srv/${id}.png`), serviceObject(`x/srv/${id}.mp4`), serviceObject(null)]).toEqual([
    null,
    null,
    null,
  ])
})
