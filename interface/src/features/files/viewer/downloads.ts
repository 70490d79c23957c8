import { liveFileUrl, refreshFileUrl } from '@/lib/backend/files'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { createStore, type Readable } from '@/lib/store'
import { DownloadBroken, type DownloadPartial, emptyPartial, fetchWhole } from './fetch-whole'

type Bytes = Uint8Array<ArrayBuffer>
export type Download = {
  bytes: Promise<Bytes>
  /** How much has arrived, from 0 to 100. */
  percent: Readable<number>
}

/** One for each file, whoever shows it. */
const running = new Map<string, Download>()
/** For a second look: the last file alone, whole or as far as it came. */
let kept: { key: string; bytes?: Bytes; partial?: DownloadPartial } | null = null
let ours = new AbortController()

onAccountLeft(() => {
  ours.abort()
  ours = new AbortController()
  running.clear()
  kept = null
})

/** Links to one file differ only in what follows its address. */
const fileKeyOf = (url: string) => url.replace(/[?#].*$/s, '')
const keptOf = (url: string) => (kept?.key === fileKeyOf(url) ? kept : null)

export const downloadedBytes = (url: string) => keptOf(url)?.bytes

async function linkFor(url: string, refused: boolean) {
  if (!/^https?:/i.test(url)) return null
  return refused ? refreshFileUrl(url) : liveFileUrl(url)
}

const percentOf = (share: number) => Math.floor(100 * share)

function start(url: string, limit: number): Download {
  const key = fileKeyOf(url)
  const { signal } = ours
  const partial = keptOf(url)?.partial ?? emptyPartial()
  const percent = createStore(partial.total ? percentOf(partial.received / partial.total) : 0)
  const onProgress = (share: number) => percent.set(percentOf(share))
  const end = (left: typeof kept) => {
    if (signal.aborted) return
    running.delete(key)
    if (left || keptOf(url)) kept = left
  }
  const bytes = fetchWhole(url, { limit, onProgress, refresh: linkFor, partial, signal }).then(
    whole => {
      end({ key, bytes: whole })
      return whole
    },
    error => {
      end(error instanceof DownloadBroken ? { key, partial } : null)
      throw error
    },
  )
  return { bytes, percent }
}

/** A whole file, at most `limit` bytes of it; one that broke off goes on where it stopped. */
export function download(url: string, limit: number): Download {
  const bytes = downloadedBytes(url)
  if (bytes) return { bytes: Promise.resolve(bytes), percent: createStore(100) }
  if (!/^(https?|blob):/i.test(url))
    return { bytes: Promise.reject(new Error('not_found')), percent: createStore(0) }
  const key = fileKeyOf(url)
  const known = running.get(key) ?? start(url, limit)
  running.set(key, known)
  return known
}
