import { storage } from '@/lib/storage/storage'

export const OWNER_KEY = 'velmo.cache.owner'
const NOBODY = '-'
const IDS_KEY = 'velmo.accounts.ids'
export const PARK = 'velmo.park.'

export const noteOwner = (userId: string | null) => storage.set(OWNER_KEY, userId ?? NOBODY)

/** Whose data lies in the storage. */
export function cacheOwner(): string | null {
  const owner = storage.get(OWNER_KEY)
  return owner === NOBODY ? null : owner
}

/** Where the light keys of an account lie while another one is here. */
export const parkedKey = (userId: string, key: string) => `${PARK}${userId}:${key}`

/** Somebody has signed out here, and nobody has signed in since. */
export const wasLeft = () => storage.get(OWNER_KEY) === NOBODY

// Without accounts nothing is stored, or a first visit would count as an older installation.
export const noteSavedAccounts = (userIds: string[]) =>
  void (userIds.length ? storage.setJson(IDS_KEY, userIds) : storage.remove(IDS_KEY))

/** Known at once, while the list itself may have to be unsealed. */
export function savedAccountIds(): string[] {
  const ids = storage.getJson<unknown>(IDS_KEY, null)
  return Array.isArray(ids) ? ids.filter(id => typeof id === 'string') : []
}
