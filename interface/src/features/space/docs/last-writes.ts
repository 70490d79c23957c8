import { isCopy } from '@/lib/messenger/cache/lists'
import { openDatabase } from '@/lib/storage/database'
import { APART, createLastWrites } from '@/lib/storage/last-writes'
import { hasRoom, pageKeys, storage, storedChars } from '@/lib/storage/storage'
import { createStore } from '@/lib/store'
import { boundedWait } from '@/lib/timers'

const PHOTO = /"uri":"(data:[^"]+)"/g
const KEPT = new RegExp(`"uri":"(${APART}[^"]+)"`, 'g')

const run = openDatabase('velmo-last-notes', 'writes', 'strict')

function nameOf(photo: string): string {
  let sum = 0
  for (let at = 0; at < photo.length; at++) sum = (Math.imul(sum, 31) + photo.charCodeAt(at)) | 0
  return `${APART}${photo.length}.${sum}`
}

/** Once, and not with every word that is typed beside it. */
function keep(photo: string, table: IDBObjectStore): string {
  const name = nameOf(photo)
  const known = table.count(name)
  known.onsuccess = () => known.result || table.put(photo, name)
  return name
}

async function unpack(text: string): Promise<string> {
  const names = [...text.matchAll(KEPT)].map(([, name]) => name!)
  const photos = await Promise.all(names.map(name => run<string>('readonly', table => table.get(name))))
  return text.replace(KEPT, () => `"uri":"${photos.shift() ?? ''}"`)
}

/** Drafts, unsent texts and all that is short must find room beside notes, and copies of the server's data may use it. */
const SPARE = 100_000

export function findsRoom(key: string, text: string): boolean {
  const more = text.length - storedChars(key)
  // The lists are short.
  if (more <= 0 || !key.includes('.doc.') || hasRoom(more + SPARE)) return true
  const copied = (pageKeys() ?? []).filter(isCopy).reduce((sum, copy) => sum + storedChars(copy), 0)
  return hasRoom(Math.max(0, more + SPARE - copied))
}

export const { store: storeSafely, restored } = createLastWrites({
  run,
  turnKey: 'velmo.space.stored',
  set: (key, text) => findsRoom(key, text) && storage.set(key, text),
  pack: (text, table) => text.replace(PHOTO, (_, photo: string) => `"uri":"${keep(photo, table)}"`),
  unpack,
  isMended: key => !key.includes('.doc.'),
})

const LONGEST_MS = 3000
/** Until then a document that was open when the browser was killed looks empty, or as it was before. */
export const areWritesBack = createStore(false)
void boundedWait(restored, LONGEST_MS).then(() => areWritesBack.set(true))

/** Photos that no copy shows any more. */
void restored.then(() =>
  run('readwrite', table => {
    const all = table.getAllKeys(IDBKeyRange.lowerBound(APART))
    const copies = table.getAll(IDBKeyRange.upperBound(APART))
    copies.onsuccess = () => {
      const texts = copies.result.map(({ text }) => text).join()
      for (const name of all.result) if (!texts.includes(`"${String(name)}"`)) table.delete(name)
    }
    return copies
  }),
)
