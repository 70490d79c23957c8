import { onAccountLeft } from '@/lib/messenger/account-scope'
import { openDatabase } from '@/lib/storage/database'

// What the start needs of `unsent-media`, to forget it.

export const run = openDatabase('velmo-unsent', 'media')

export const areaOf = (accountId: string | null) => `${accountId ?? ''}.`
export const inArea = (area: string) => IDBKeyRange.bound(area, `${area}\uffff`)

/** By draft id. `written`: whether there is a copy. */
export const copies = new Map<string, { key: string; written: Promise<boolean>; rest: () => void }>()
onAccountLeft(() => {
  for (const { rest } of copies.values()) rest()
  copies.clear()
})

export function forgetUnsentMedia(draftId: string) {
  const copy = copies.get(draftId)
  if (!copy) return
  copies.delete(draftId)
  void copy.written.then(() => run('readwrite', media => media.delete(copy.key))).then(copy.rest)
}

/** For a sign-out. */
export const forgetAllUnsentMedia = (accountId: string | null) =>
  run('readwrite', media => media.delete(inArea(areaOf(accountId))))
