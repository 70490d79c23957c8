import { openDatabase } from '@/lib/storage/database'
import { APART, createLastWrites } from '@/lib/storage/last-writes'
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

const { store, restored } = createLastWrites({
  run,
  turnKey: 'velmo.space.stored',
  pack: (text, table) => text.replace(PHOTO, (_, photo: string) => `"uri":"${keep(photo, table)}"`),
  unpack,
})
export const storeSafely = store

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
