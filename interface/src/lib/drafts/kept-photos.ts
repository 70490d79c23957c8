import { request } from '@/lib/net/request'
import { randomLetters } from '@/lib/random-letters'
import { openDatabase } from '@/lib/storage/database'

const run = openDatabase('velmo-drafts', 'photos')

const newId = () => `${Date.now().toString(36)}-${randomLetters(6)}`

/** Of an album, perhaps, that another tab is still storing: its list comes last. */
const isNew = (id: string) => Date.now() - Number.parseInt(id, 36) < 60_000

/** Copies a picked photo, whose address ends with the page. The answer is the copy's id, or null. */
export async function keepPhoto(address: string): Promise<string | null> {
  try {
    const photo = await (await request(address)).blob()
    const id = newId()
    return (await run('readwrite', photos => photos.put(photo, id))) === null ? null : id
  } catch {
    return null
  }
}

/** A new address for a kept photo, or null. */
export async function restorePhoto(id: string): Promise<string | null> {
  const photo = await run<unknown>('readonly', photos => photos.get(id))
  return photo instanceof Blob ? URL.createObjectURL(photo) : null
}

export async function dropPhotos(ids: readonly string[]) {
  if (!ids.length) return
  await run('readwrite', photos => ids.map(id => photos.delete(id)).at(-1)!)
}

/** Deletes what nobody needs. `needed` is asked at that very moment: albums may have been picked meanwhile. */
export async function sweepPhotos(needed: () => ReadonlySet<string>) {
  await run('readwrite', photos => {
    const asked = photos.getAllKeys()
    asked.onsuccess = () => {
      const keep = needed()
      for (const id of asked.result.map(String)) if (!keep.has(id) && !isNew(id)) photos.delete(id)
    }
    return asked
  })
}
