import { accountHere, onAccountLeft } from '@/lib/messenger/account-scope'
import type { FailedUpload } from '@/lib/messenger/open-chats'
import type { MessageView } from '@/lib/messenger/records/message'
import { request } from '@/lib/net/request'
import { openDatabase } from '@/lib/storage/database'

/** Photos, recordings and files that the server doesn't have yet. */
export type UnsentMedia = { chatKey: string; message: MessageView; upload: FailedUpload }

/** `text`: all but the bytes, which lie under the addresses that they had. */
type Kept = { text: string; bytes: Map<string, Blob> }

/** A larger file would keep the disk busy. */
const MOST_BYTES = 64 * 2 ** 20

const run = openDatabase('velmo-unsent', 'media')

const areaOf = (accountId: string | null) => `${accountId ?? ''}.`
const inArea = (area: string) => IDBKeyRange.bound(area, `${area}\uffff`)

/** By draft id: the copy that is being written, and how to let go of it. */
const mine = new Map<string, { key: string; written: Promise<unknown>; letGo: () => void }>()
onAccountLeft(() => {
  for (const { letGo } of mine.values()) letGo()
  mine.clear()
})

/** Null: another tab still sends them. A browser lets go of what a closed page held. */
function hold(key: string): Promise<(() => void) | null> {
  const locks = globalThis.navigator?.locks
  if (!locks) return Promise.resolve(() => {})
  return new Promise(done => {
    void locks.request(`velmo-unsent-${key}`, { ifAvailable: true }, lock => {
      if (!lock) return done(null)
      return new Promise<void>(letGo => done(letGo))
    })
  })
}

async function write(key: string, { chatKey, message, upload }: UnsentMedia) {
  const shown = message.attachments ?? []
  if (shown.some(({ size = 0 }) => size > MOST_BYTES)) return
  const addresses = shown.flatMap(({ url, posterUrl = '' }) => [url, posterUrl])
  const bytes: Kept['bytes'] = new Map()
  for (const address of addresses.filter(address => address.startsWith('blob:')))
    bytes.set(address, await (await request(address)).blob())
  const text = JSON.stringify({ chatKey, message, upload }, (_, value) =>
    value instanceof Blob ? undefined : value,
  )
  await run('readwrite', media => media.put({ text, bytes } satisfies Kept, key))
}

/** Until `forgetUnsentMedia`: the page may be closed, or the account left, before they have arrived. */
export function keepUnsentMedia(media: UnsentMedia) {
  const { id } = media.message
  const key = areaOf(accountHere()) + id
  const held = hold(key)
  const written = held.then(() => write(key, media)).catch(() => {})
  mine.set(id, { key, written, letGo: () => void held.then(letGo => letGo?.()) })
}

export function forgetUnsentMedia(draftId: string) {
  const known = mine.get(draftId)
  if (!known) return
  mine.delete(draftId)
  const { key, written, letGo } = known
  void written.then(() => run('readwrite', media => media.delete(key))).finally(letGo)
}

function revive({ text, bytes }: Kept): UnsentMedia {
  const addresses = new Map([...bytes].map(([old, copy]) => [old, URL.createObjectURL(copy)]))
  const files = new Map([...bytes].map(([old, file]) => [addresses.get(old), file]))
  return JSON.parse(text, (_, value) => {
    const file = files.get(value?.uri)
    return file ? { ...value, file } : (addresses.get(value) ?? value)
  })
}

/** What the account has left unsent, here or in a page that is closed by now. */
export async function takeUnsentMedia(): Promise<UnsentMedia[]> {
  const area = areaOf(accountHere())
  const keys = (await run('readonly', media => media.getAllKeys(inArea(area)))) ?? []
  const found: UnsentMedia[] = []
  for (const key of keys.map(String)) {
    const letGo = mine.has(key.slice(area.length)) ? null : await hold(key)
    if (!letGo) continue
    // Another tab may have sent them before it let go.
    const kept = await run<Kept | undefined>('readonly', media => media.get(key))
    if (kept && area === areaOf(accountHere())) {
      mine.set(key.slice(area.length), { key, written: Promise.resolve(), letGo })
      found.push(revive(kept))
    } else letGo()
  }
  return found
}

/** For a sign-out. */
export const forgetAllUnsentMedia = (accountId: string | null) =>
  run('readwrite', media => media.delete(inArea(areaOf(accountId))))
