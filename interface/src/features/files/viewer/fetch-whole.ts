import { request } from '@/lib/net/request'
import { later, pause } from '@/lib/timers'

export const FETCH_STALL_MS = 30_000
export const FETCH_ATTEMPTS = 4
const LONGEST_MS = 60 * 60 * 1000

/** What has arrived so far; a later download that gets it goes on from there. `total` is 0 while unknown. */
export type DownloadPartial = { chunks: Uint8Array<ArrayBuffer>[]; received: number; total: number }

export const emptyPartial = (): DownloadPartial => ({ chunks: [], received: 0, total: 0 })

export type FetchWholeOptions = {
  /** The largest file taken, in bytes. */
  limit: number
  onProgress?: (share: number) => void
  /** Another address for the next attempt; `refused`: the present one doesn't work any more. */
  refresh?: (address: string, refused: boolean) => Promise<string | null | undefined>
  stallMs?: number
  attempts?: number
  /** How long to wait before the attempt of that number; the first has none. */
  backoff?: (attempt: number) => number
  fetchImpl?: (address: string, options: RequestInit) => Promise<Response>
  partial?: DownloadPartial
  /** Ends the download for good. */
  signal?: AbortSignal
}

/** The line has given up on the way: the same download may go on later. */
export class DownloadBroken extends Error {
  override name = 'DownloadBroken'
  constructor(
    readonly received: number,
    readonly total: number,
    readonly why: string,
  ) {
    super(`download broken at ${received}/${total || '?'}: ${why}`)
  }
}

const REFUSED = [401, 403, 410]
const PASSING = [408, 429]
const isFinal = (message: string) => message === 'too_big' || message.startsWith('HTTP 4')

/** Of the whole file. Across origins a page may not see `Content-Range`; `Content-Length` has only the rest. */
function totalOf({ status, headers }: Response, received: number): number {
  const whole = /\/(\d+)\s*$/.exec(headers.get('content-range') ?? '')?.[1]
  if (whole) return Number(whole)
  const length = Number(headers.get('content-length')) || 0
  return length && status === 206 ? received + length : length
}

async function* chunksOf(answer: Response): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  if (!answer.body) return yield new Uint8Array(await answer.arrayBuffer())
  const reader = answer.body.getReader()
  for (let next = await reader.read(); !next.done; next = await reader.read()) yield next.value
}

type Attempt = Required<Pick<FetchWholeOptions, 'limit' | 'fetchImpl' | 'partial'>> &
  Pick<FetchWholeOptions, 'onProgress'> & { signal: AbortSignal; onData: () => void }

/** Answers why the file isn't whole yet, or null when it is. */
async function readOn(address: string, attempt: Attempt): Promise<string | null> {
  const { limit, fetchImpl, partial, onProgress, signal, onData } = attempt
  const headers = partial.received ? { range: `bytes=${partial.received}-` } : undefined
  const answer = await fetchImpl(address, { signal, headers })
  const { status, ok } = answer
  if (status === 416 && partial.total > 0 && partial.received >= partial.total) return null
  if (!ok) {
    const why = `HTTP ${status}`
    if (status < 500 && ![...REFUSED, ...PASSING].includes(status)) throw new Error(why)
    return why
  }
  if (status !== 206) Object.assign(partial, { chunks: [], received: 0 })
  partial.total = totalOf(answer, partial.received) || partial.total
  if (partial.total > limit) throw new Error('too_big')
  for await (const chunk of chunksOf(answer)) {
    onData()
    if (!chunk.length) continue
    partial.chunks.push(chunk)
    partial.received += chunk.length
    if (partial.received > limit) throw new Error('too_big')
    if (partial.total) onProgress?.(Math.min(partial.received / partial.total, 1))
  }
  return partial.received < partial.total ? 'short' : null
}

function joinChunks({ chunks, received }: DownloadPartial): Uint8Array<ArrayBuffer> {
  if (chunks.length === 1) return chunks[0]!
  const whole = new Uint8Array(received)
  let at = 0
  for (const chunk of chunks) {
    whole.set(chunk, at)
    at += chunk.length
  }
  return whole
}

/** An attempt that ends by itself once nothing has arrived for a while. */
async function attemptOnce(
  address: string,
  {
    stallMs,
    signal,
    ...rest
  }: Omit<Attempt, 'signal' | 'onData'> & { stallMs: number; signal?: AbortSignal },
): Promise<string | null> {
  const end = new AbortController()
  const leave = () => end.abort()
  signal?.addEventListener('abort', leave)
  let stalled = false
  const arm = () =>
    later(stallMs, () => {
      stalled = true
      end.abort()
    })
  let disarm = arm()
  const onData = () => {
    disarm()
    disarm = arm()
  }
  try {
    return await readOn(address, { ...rest, signal: end.signal, onData })
  } catch (error) {
    const why = error instanceof Error ? error.message : String(error)
    if (isFinal(why)) throw error
    return stalled ? 'stalled' : why
  } finally {
    disarm()
    signal?.removeEventListener('abort', leave)
    // What nobody reads any more goes on arriving otherwise.
    end.abort()
  }
}

const usualBackoff = (attempt: number) => Math.min(1000 * 2 ** (attempt - 1), 8000)
const usualFetch = (address: string, options: RequestInit) =>
  request(address, { ...options, timeout: LONGEST_MS })

/** A whole file in memory. A broken line is taken up where it broke. */
export async function fetchWhole(
  address: string,
  options: FetchWholeOptions,
): Promise<Uint8Array<ArrayBuffer>> {
  const {
    limit,
    onProgress,
    refresh,
    stallMs = FETCH_STALL_MS,
    attempts = FETCH_ATTEMPTS,
    backoff = usualBackoff,
    fetchImpl = usualFetch,
    partial = emptyPartial(),
    signal,
  } = options
  let from = address
  let why: string | null = 'unknown'
  for (let attempt = 0; attempt < attempts; attempt++) {
    if (attempt > 0) {
      await pause(backoff(attempt))
      signal?.throwIfAborted()
      const refused = REFUSED.some(status => why === `HTTP ${status}`)
      from = (await refresh?.(from, refused).catch(() => null)) || from
    }
    signal?.throwIfAborted()
    const left = await attemptOnce(from, { limit, onProgress, fetchImpl, partial, stallMs, signal })
    if (left === null) {
      if (!partial.received) break
      onProgress?.(1)
      return joinChunks(partial)
    }
    why = left
  }
  signal?.throwIfAborted()
  throw new DownloadBroken(partial.received, partial.total, why)
}
