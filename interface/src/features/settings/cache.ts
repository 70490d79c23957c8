import { OWNER_KEY } from '@/lib/accounts/owner'
import { forgetAllLinks } from '@/lib/backend/signed-links'
import { forgetPosters } from '@/lib/media/notes'
import { forgetPhotos } from '@/lib/media/photos'
import { forgetVoices } from '@/lib/media/voices'
import { clearStoredChats } from '@/lib/messenger/cache/chats'
import { createSetting } from '@/lib/storage/setting'
import { pageKeys, storage, storageChars, storageKeys } from '@/lib/storage/storage'
import { useStore } from '@/lib/store'

export const CACHE_KINDS = ['photo', 'video', 'file', 'voice', 'other'] as const
type CacheKind = (typeof CACHE_KINDS)[number]

export type CacheUsage = {
  /** Bytes in the page's storage. */
  records: number
  /** Bytes of media, which lie with the browser and not with us. */
  files: number
  /** `other` has the records as well. */
  kinds: Record<CacheKind, number>
  nearLimit: boolean
}

/** What a page's storage holds by most browsers. */
export const WEB_QUOTA_BYTES = 5 * 1024 * 1024
const NEAR_LIMIT_BYTES = 0.8 * WEB_QUOTA_BYTES
const BYTES_A_CHAR = 2

const CACHED = 'velmo.cache.'
/** What rests of another account: its id, a colon and the key. */
const PARKED = /^velmo\.park\.[^:]*:(.*)$/

const keys = () => storageKeys() ?? pageKeys() ?? []

function recordBytes(): number {
  const chars = storageChars('velmo.')
  if (chars !== null) return BYTES_A_CHAR * chars
  const own = keys().filter(key => key.startsWith('velmo.'))
  return own.reduce((sum, key) => sum + BYTES_A_CHAR * (key.length + (storage.get(key)?.length ?? 0)), 0)
}

export async function cacheSize(): Promise<CacheUsage> {
  const records = recordBytes()
  return {
    records,
    files: 0,
    kinds: { photo: 0, video: 0, file: 0, voice: 0, other: records },
    nearLimit: records > NEAR_LIMIT_BYTES,
  }
}

/** Removes what the server has as well. Drafts and unsent texts, also of resting accounts, exist nowhere else. */
export function forgetRecords() {
  for (const key of keys()) {
    const own = PARKED.exec(key)?.[1] ?? key
    if (own.startsWith(CACHED) && key !== OWNER_KEY) storage.remove(key)
  }
}

export function clearCache() {
  clearStoredChats()
  forgetRecords()
  forgetPhotos()
  forgetPosters()
  forgetVoices()
  forgetAllLinks()
}

// How long media stay and how much room they may take, for devices that keep them as files. No screen asks for it here.

export const KEEP_MEDIA = ['3d', '1w', '1m', 'forever'] as const
const GIB = 1024 ** 3
/** In bytes; 0: no limit. */
export const CACHE_LIMITS = [GIB, 2 * GIB, 5 * GIB, 0] as const

export type CachePolicy = { keep: (typeof KEEP_MEDIA)[number]; limit: (typeof CACHE_LIMITS)[number] }

const keep = createSetting<CachePolicy['keep']>(
  'velmo.settings.keepMedia',
  text => KEEP_MEDIA.find(time => time === text) ?? 'forever',
)
const limit = createSetting<CachePolicy['limit']>(
  'velmo.settings.cacheLimit',
  text => CACHE_LIMITS.find(bytes => String(bytes) === text) ?? 0,
)

export const cachePolicy = (): CachePolicy => ({ keep: keep.get(), limit: limit.get() })
export const useCachePolicy = (): CachePolicy => ({ keep: useStore(keep), limit: useStore(limit) })

export function setCachePolicy(change: Partial<CachePolicy>) {
  if (change.keep) keep.set(change.keep)
  if (change.limit !== undefined) limit.set(change.limit)
}
