/*
 * Stores one file with the file service: `attempt` asks for an upload address and then sends the
 * bytes there, either in one request or piece by piece. After a broken piece the service is asked
 * how much it has, and the upload goes on from that offset. When an address is lost or the line
 * stays bad, `uploadToService` begins anew with another address. Failures travel as `FilesError`,
 * whose code and status decide whether another try is worth it.
 */
import { isReadable } from '@/lib/media/pick'
import type { UploadHooks } from '@/lib/messenger/records/outgoing'
import { putBytes } from '@/lib/net/upload'
import { pause } from '@/lib/timers'
import { type BackendClient, backendClient } from './client'
import { accessToken, askService, FilesError, refusalOf } from './files'
import { plainFetch } from './requests'

/**
 * 4,194,304 bytes. A file of just this size goes whole; one byte more makes two pieces, the second
 * of a single byte.
 */
const PIECE = 4 * 2 ** 20
/**
 * Counted in a row without progress: the ninth stall ends the attempt.
 */
const MOST_STALLS = 8
const ATTEMPTS = 3

export type ServiceUpload = {
  conversation: string
  kind: 'video' | 'poster' | 'file'
  size: number
  blob?: Blob | null
  name?: string
  hooks?: UploadHooks
}

/** `receipt` proves the upload when the message is sent; `object` names it from then on. */
export type ServiceUploadResult = {
  receipt: string
  object: string
  size?: number
  name?: string | null
  width?: number | null
  height?: number | null
}

/**
 * All fields are unknown because the text may come from something other than the service, such as
 * a proxy.
 */
type Body = { code?: unknown; db?: unknown; offset?: unknown; receipt?: unknown; result?: Body } | null
type Answer = { status: number; body: Body }

const bodyOf = (text: string): Body => {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/**
 * Null means that no offset was told. That differs from 0, which is a real answer: nothing has
 * arrived.
 */
const storedIn = (body: Body) => (Number.isSafeInteger(body?.offset) ? (body!.offset as number) : null)

const resultIn = (body: Body) => (body?.receipt ? (body as ServiceUploadResult) : null)

/**
 * Neither a status nor a body means that no answer came, which counts as a network failure and may
 * be repeated.
 */
const failureOf = ({ status, body }: Answer) =>
  status || body ? refusalOf(status, body) : new FilesError('network')

/** Ends early when the caller stops it. Without a network it waits for that as well: no try would get through. */
async function waitForLine(ms: number, signal?: AbortSignal) {
  const over = new AbortController()
  const event = (target: EventTarget, name: string) =>
    new Promise(done => target.addEventListener(name, done, { once: true, signal: over.signal }))
  const ready = async () => {
    await pause(ms)
    if (globalThis.navigator?.onLine === false) await event(globalThis, 'online')
  }
  await Promise.race([ready(), ...(signal ? [event(signal, 'abort')] : [])])
  // Takes the remaining listeners off. If the pause is still running, its later `online` listener
  // isn't added either, as this signal has ended by then.
  over.abort()
}

/** One upload at its own address. */
function createUpload(db: BackendClient | null, address: string, upload: ServiceUpload, blob: Blob) {
  const { size, hooks: { onProgress, signal } = {} } = upload

  const stopIfAsked = () => {
    if (signal?.aborted) throw new FilesError('aborted')
  }

  async function put(from: number, to: number, more: Record<string, string> = {}): Promise<Answer> {
    // The token is fetched for each request, since a long upload can outlive one.
    const headers = {
      authorization: `Bearer ${await accessToken(db)}`,
      'content-type': 'application/octet-stream',
      ...more,
    }
    // Progress counts over the whole file: half of the second piece of an 8 MiB file gives (4 +
    // 0.5 × 4) / 8 = 0.75.
    const tell = (part: number) => onProgress?.((from + part * (to - from)) / size)
    const piece = to - from < blob.size ? blob.slice(from, to) : blob
    const { status, text } = await putBytes(address, piece, { headers, signal, onProgress: tell })
    // Comes before the status is looked at, so that a stopped request ends as `aborted` and isn't
    // taken for a broken line.
    stopIfAsked()
    // Browsers tell no difference between a broken line and a file that is gone.
    if (!status && !(await isReadable(piece))) throw new FilesError('file_gone')
    return { status, body: bodyOf(text) }
  }

  async function whole() {
    const answer = await put(0, size)
    if (answer.status < 200 || answer.status > 299) throw failureOf(answer)
    return answer.body as ServiceUploadResult
  }

  /** What has arrived by now. "whole": the service takes no pieces. */
  async function look(): Promise<{ offset: number } | { result: ServiceUploadResult } | 'whole' | null> {
    const headers = { authorization: `Bearer ${await accessToken(db)}` }
    const answer = await plainFetch(address, { headers, signal }).catch(() => null)
    // Null says that nothing was learned, and the caller keeps its offset.
    if (!answer) return null
    const body = bodyOf(await answer.text().catch(() => ''))
    // Must come before the next check, which would take this 404 for a service without pieces.
    if (answer.status === 404 && body?.code === 'no_upload') throw new FilesError('no_upload', 404)
    if ([403, 404, 405].includes(answer.status)) return 'whole'
    if (!answer.ok) return null
    const result = resultIn(body?.result ?? null)
    const offset = storedIn(body)
    return result ? { result } : offset === null ? null : { offset }
  }

  // 507: the service has no room.
  const isFinal = (status: number) =>
    ![0, 401, 408, 409, 429].includes(status) && (status < 500 || status === 507)

  /** Null: the service takes no pieces. */
  async function inPieces(): Promise<ServiceUploadResult | null> {
    let offset = 0
    let stalls = 0
    for (;;) {
      stopIfAsked()
      const answer = await put(offset, Math.min(offset + PIECE, size), { 'upload-offset': String(offset) })
      const { status, body } = answer
      const result = status === 201 ? resultIn(body) : null
      if (result) return result
      const stored = storedIn(body)
      // The service's own count decides where to go on, not the end of the piece that was sent.
      const moved = stored !== null && stored > offset
      if (status === 200 && moved) {
        offset = stored
        stalls = 0
        continue
      }
      if (status === 400 && body?.code === 'size_mismatch' && offset === 0) return null
      if (status === 404) throw new FilesError('no_upload', 404)
      // A 200 without progress or a 201 without a receipt ends here as well, so neither can keep
      // the loop spinning.
      if (isFinal(status)) throw failureOf(answer)
      if (status === 401) await db?.auth.refreshSession()

      const corrected = status === 409 && body?.code === 'offset' && stored !== null
      // A corrected offset further on is progress. One that stays or goes back counts as a stall,
      // or two sides that disagree could go round forever.
      stalls = corrected && moved ? 0 : stalls + 1
      if (stalls > MOST_STALLS) throw failureOf(answer)
      if (corrected) {
        offset = stored
        continue
      }
      // The waits are 2, 4, 8 and 16 seconds, then 30 for each further stall.
      await waitForLine(Math.min(30_000, 1000 * 2 ** stalls), signal)
      stopIfAsked()
      const found = await look()
      if (found === 'whole') return null
      if (found && 'result' in found) return found.result
      // The stalls aren't reset here: only a piece that gets through, or a correction forwards,
      // does that.
      if (found) offset = found.offset
    }
  }

  return { whole, inPieces }
}

async function attempt(db: BackendClient | null, upload: ServiceUpload): Promise<ServiceUploadResult> {
  const { conversation, kind, size, name, blob, hooks } = upload
  const wish = { conversation, kind, size, ...(name && { name }) }
  const { url } = await askService<{ url: string }>(db, '/v1/uploads', wish, hooks?.signal)
  if (!blob) throw new FilesError('bad_request')
  const { whole, inPieces } = createUpload(db, url, upload, blob)
  // Null from `inPieces` falls through to `whole`, which sends the file from its beginning to the
  // same address.
  const result = (kind !== 'poster' && size > PIECE && (await inPieces())) || (await whole())
  hooks?.onProgress?.(1)
  return result
}

/**
 * `no_upload` is worth repeating because each attempt asks for a new address. `aborted` and
 * `file_gone` are not, nor is a full service with its 507.
 */
const mayRepeat = (error: unknown) =>
  !(error instanceof FilesError) ||
  ['network', 'no_upload'].includes(error.code) ||
  [502, 503, 504].includes(error.status)

/** Stores a file for a message. A large one goes in pieces, and on from the last one that arrived. */
export async function uploadToService(
  upload: ServiceUpload,
  db: BackendClient | null = backendClient,
): Promise<ServiceUploadResult> {
  const { signal, onProgress } = upload.hooks ?? {}
  // At most three attempts, with waits of 1.5 and 3 seconds between them. The last error is thrown
  // as it is.
  for (let tries = 1; ; tries++) {
    try {
      return await attempt(db, upload)
    } catch (error) {
      if (tries === ATTEMPTS || signal?.aborted || !mayRepeat(error)) throw error
      onProgress?.(0)
      await waitForLine(1500 * tries, signal)
      if (signal?.aborted) throw error
    }
  }
}
