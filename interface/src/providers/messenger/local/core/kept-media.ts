import type { Attachment } from '@/lib/messenger/records/message'
import { request } from '@/lib/net/request'
import { openDatabase } from '@/lib/storage/database'

// Media that were sent here lie in the page's memory, and their addresses end with it. Their bytes are kept under the
// address that the state knows; each page makes one of its own.

type WithMedia = { attachment?: Attachment; attachments?: readonly Attachment[] }

const run = openDatabase('velmo-demo', 'media')

/** Of this page, by those that the state knows. */
const addresses = new Map<string, string>()
const looking = new Map<string, Promise<void>>()

function addressesIn({ attachment, attachments = [] }: WithMedia): string[] {
  const all = attachment ? [attachment, ...attachments] : attachments
  const named = all.flatMap(({ url, posterUrl = '' }) => [url, posterUrl])
  return [...new Set(named)].filter(address => address.startsWith('blob:'))
}

const copyOf = async (address: string) => (await request(address)).blob()

/** Films and files are read from the disk, where the person may delete them. */
const onDisk = ({ attachment, attachments = [] }: WithMedia) =>
  [attachment, ...attachments].flatMap(file => (file && file.kind !== 'image' ? [file.url] : []))

/** Before a message counts as sent: the page may be reloaded right after. */
export async function keepMedia(message: WithMedia) {
  const fresh = addressesIn(message).filter(address => !looking.has(address))
  const kept = fresh.map(async address => {
    looking.set(address, Promise.resolve())
    const copy = await copyOf(address)
    if (onDisk(message).includes(address)) addresses.set(address, URL.createObjectURL(copy))
    await run('readwrite', media => media.put(copy, address))
  })
  await Promise.allSettled(kept)
}

async function revive(address: string) {
  const copy = await run<unknown>('readonly', media => media.get(address))
  if (copy instanceof Blob) addresses.set(address, URL.createObjectURL(copy))
}

/** Before messages of earlier pages, or of other tabs, are shown. */
export async function reviveMedia(messages: readonly WithMedia[]) {
  const asked = messages.flatMap(addressesIn).map(address => {
    const found = looking.get(address) ?? revive(address)
    looking.set(address, found)
    return found
  })
  await Promise.all(asked)
}

export function withLiveAddresses(attachment: Attachment): Attachment {
  const url = addresses.get(attachment.url)
  const posterUrl = addresses.get(attachment.posterUrl ?? '')
  return url || posterUrl
    ? { ...attachment, ...(url && { url }), ...(posterUrl && { posterUrl }) }
    : attachment
}

/** Deletes what no message shows any more. */
export const sweepMedia = (isShown: (address: string) => boolean) =>
  run('readwrite', media => {
    const asked = media.getAllKeys()
    asked.onsuccess = () => {
      for (const address of asked.result) if (!isShown(String(address))) media.delete(address)
    }
    return asked
  })
