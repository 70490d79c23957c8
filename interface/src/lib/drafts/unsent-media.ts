import { accountHere } from '@/lib/messenger/account-scope'
import type { FailedUpload } from '@/lib/messenger/open-chats'
import type { MessageView } from '@/lib/messenger/records/message'
import { request } from '@/lib/net/request'
import { askBeforeClosing } from '@/lib/page-guard'
import { areaOf, type Copy, copies, inArea, run } from './media-copies'
import { heldKeys, hold } from './tab-holds'
import { commitDrafts } from './texts'

/** Photos, recordings and files that the server doesn't have yet. */
type UnsentMedia = {
  chatKey: string
  message: MessageView
  upload: FailedUpload
  /** The stored one that its message may hold by now. */
  file?: string
}
/** Without `upload` it was too large to be kept. */
type LeftMedia = Omit<UnsentMedia, 'upload'> & { upload?: FailedUpload }

/** `text`: all but the bytes, which lie under the addresses that they had. */
type Kept = { text: string; bytes: Map<string, Blob> }

/** A larger file would keep the disk busy. */
const MOST_BYTES = 64 * 2 ** 20

const isTooLarge = ({ attachments = [] }: MessageView) =>
  attachments.some(({ size = 0 }) => size > MOST_BYTES)

async function write(key: string, { chatKey, message, upload: given }: UnsentMedia, before: string[]) {
  const upload = isTooLarge(message) ? undefined : given
  const addresses = (message.attachments ?? []).flatMap(({ url, posterUrl = '' }) =>
    upload ? [url, posterUrl] : [posterUrl],
  )
  const bytes: Kept['bytes'] = new Map()
  for (const address of addresses.filter(address => address.startsWith('blob:')))
    bytes.set(address, await (await request(address)).blob())
  const text = JSON.stringify({ chatKey, message, upload }, (_, value) =>
    value instanceof Blob ? undefined : value,
  )
  const written = await run('readwrite', media => {
    for (const each of before) media.delete(each)
    return media.put({ text, bytes } satisfies Kept, key)
  })
  return written !== null
}

/** Its copy, for `keepUnsentMedia` of the same message when it is sent again. */
export function passOnCopy(draftId: string): Copy | undefined {
  const copy = copies.get(draftId)
  copies.delete(draftId)
  return copy
}

/**
 * Until `forgetUnsentMedia`: the page may be closed, or the account left, before they have arrived. The last copy stays
 * until the new one is written.
 */
export function keepUnsentMedia(media: UnsentMedia, last?: Copy) {
  const { id } = media.message
  const key = areaOf(accountHere()) + id
  const before = last ? [...last.before, last.key] : []
  const holds = [key, ...before].map(hold)
  const letPageGo = isTooLarge(media.message) ? askBeforeClosing() : () => {}
  const rest = () => {
    for (const letOthers of holds) letOthers()
    letPageGo()
  }
  const written = Promise.resolve(last?.written)
    .then(() => write(key, media, before))
    .catch(() => false)
  copies.set(id, { key, before, written, rest })
  // Its caption is stored with it from now on.
  void written.then(commitDrafts)
}

export function changeUnsentMedia(draftId: string, fields: Partial<Pick<UnsentMedia, 'chatKey' | 'file'>>) {
  const copy = copies.get(draftId)
  if (!copy) return
  const change = () =>
    run<Kept | undefined>('readwrite', media => {
      const asked = media.get(copy.key)
      asked.onsuccess = () => {
        const kept: Kept | undefined = asked.result
        if (kept)
          media.put({ ...kept, text: JSON.stringify({ ...JSON.parse(kept.text), ...fields }) }, copy.key)
      }
      return asked
    })
  copy.written = copy.written.then(async written => {
    if (written) await change()
    return written
  })
}

/** They could not be sent: from now on any tab may try. */
export const restUnsentMedia = (draftId: string) => copies.get(draftId)?.rest()

/** Another tab has sent them or given them up. */
export async function isUnsentMediaGone(draftId: string): Promise<boolean> {
  const copy = copies.get(draftId)
  return (
    Boolean(copy && (await copy.written)) && (await run('readonly', media => media.count(copy!.key))) === 0
  )
}

function revive({ text, bytes }: Kept): LeftMedia {
  const addresses = new Map([...bytes].map(([old, copy]) => [old, URL.createObjectURL(copy)]))
  const files = new Map([...bytes].map(([old, file]) => [addresses.get(old), file]))
  return JSON.parse(text, (_, value) => {
    const file = files.get(value?.uri)
    return file ? { ...value, file } : (addresses.get(value) ?? value)
  })
}

/** What the account has left unsent, here or in a page that is closed by now. */
export async function readUnsentMedia(): Promise<LeftMedia[]> {
  const area = areaOf(accountHere())
  const keys = (await run('readonly', media => media.getAllKeys(inArea(area)))) ?? []
  const isHeld = await heldKeys()
  const found: LeftMedia[] = []
  for (const key of keys.map(String)) {
    const id = key.slice(area.length)
    if (copies.has(id) || isHeld(key)) continue
    const kept = await run<Kept | undefined>('readonly', media => media.get(key))
    if (area !== areaOf(accountHere())) return []
    if (!kept) continue
    copies.set(id, { key, before: [], written: Promise.resolve(true), rest() {} })
    found.push(revive(kept))
  }
  return found
}
