import { onAccountLeft } from '@/lib/messenger/account-scope'
import { openDatabase } from '@/lib/storage/database'

// What the start needs of `unsent-media`, to forget it.

export const run = openDatabase('velmo-unsent', 'media')

export const areaOf = (accountId: string | null) => `${accountId ?? ''}.`
export const inArea = (area: string) => IDBKeyRange.bound(area, `${area}\uffff`)

/** `written`: whether there is a copy. `before`: where earlier ones lie until then. */
export type Copy = { key: string; before: string[]; written: Promise<boolean>; rest: () => void }

/** By draft id. */
export const copies = new Map<string, Copy>()
onAccountLeft(() => {
  for (const { rest } of copies.values()) rest()
  copies.clear()
})

export function forgetUnsentMedia(draftId: string) {
  const copy = copies.get(draftId)
  if (!copy) return
  copies.delete(draftId)
  const remove = () =>
    run('readwrite', media => {
      for (const key of copy.before) media.delete(key)
      return media.delete(copy.key)
    })
  void copy.written.then(remove).then(copy.rest)
}

/** For a sign-out. */
export const forgetAllUnsentMedia = (accountId: string | null) =>
  run('readwrite', media => media.delete(inArea(areaOf(accountId))))
