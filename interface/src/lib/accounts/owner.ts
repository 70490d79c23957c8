import { storage } from '@/lib/storage/storage'

export const OWNER_KEY = 'velmo.cache.owner'
const NOBODY = '-'

export const noteOwner = (userId: string | null) => storage.set(OWNER_KEY, userId ?? NOBODY)

/** Whose data lies in the storage. */
export function cacheOwner(): string | null {
  const owner = storage.get(OWNER_KEY)
  return owner === NOBODY ? null : owner
}

/** Somebody has signed out here, and nobody has signed in since. */
export const wasLeft = () => storage.get(OWNER_KEY) === NOBODY
