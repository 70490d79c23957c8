import { liveFileUrl, objectFileUrl, refreshFileUrl } from '@/lib/backend/files'
import { request } from '@/lib/net/request'
import { boundedWait } from '@/lib/timers'
import type { PlaybackItem } from './playing'

const LARGEST_COPY = 64 * 2 ** 20
const COPY_MS = 12_000

const isWeb = (url: string) => /^https?:/.test(url)

function linkOf({ url, objectId }: PlaybackItem, failed: boolean): Promise<string | null> {
  if (!failed) return liveFileUrl(url)
  return objectId ? objectFileUrl(objectId) : refreshFileUrl(url)
}

/** The whole song, so that it plays on whatever becomes of its link; null where that would take too much. */
async function copyOf(url: string, mime: string, signal: AbortSignal): Promise<string | null> {
  const end = new AbortController()
  const stop = () => end.abort()
  signal.addEventListener('abort', stop)
  try {
    const answer = await request(url, { signal: end.signal, timeout: COPY_MS })
    const size = Number(answer.headers.get('content-length'))
    if (answer.ok && size > 0 && size <= LARGEST_COPY)
      return URL.createObjectURL(new Blob([await answer.arrayBuffer()], { type: mime }))
  } catch {
    // It plays from its link.
  } finally {
    stop()
    signal.removeEventListener('abort', stop)
  }
  return null
}

/** Where the item can be played from; null: nowhere. `failed`: its last address didn't work. */
export function addressOf(
  item: PlaybackItem,
  failed: boolean,
  signal: AbortSignal,
): string | Promise<string | null> {
  const { kind, url, mime = 'audio/mpeg' } = item
  // Without a wait the next voice follows at once.
  if (!failed && (kind === 'voice' || !isWeb(url))) return url
  return (async () => {
    const live = await boundedWait(linkOf(item, failed))
    const address = live ?? (failed && kind === 'note' ? null : url)
    if (kind !== 'music' || !address || signal.aborted) return address
    return (await copyOf(address, mime, signal)) ?? address
  })()
}
