import { request } from '@/lib/net/request'

const DATABASE = 'velmo-drafts'
const PHOTOS = 'photos'

let opening: Promise<IDBDatabase | null> | null = null

function open(): Promise<IDBDatabase | null> {
  opening ??= new Promise(done => {
    try {
      const asked = indexedDB.open(DATABASE, 1)
      asked.onupgradeneeded = () => {
        if (!asked.result.objectStoreNames.contains(PHOTOS)) asked.result.createObjectStore(PHOTOS)
      }
      asked.onsuccess = () => {
        // The browser may close it when it needs the space.
        asked.result.onclose = () => {
          opening = null
        }
        done(asked.result)
      }
      asked.onerror = asked.onblocked = () => done(null)
    } catch {
      done(null)
    }
  })
  return opening
}

/** One transaction. Null: the database can't be had, or the transaction failed. */
async function run<T>(
  mode: IDBTransactionMode,
  work: (photos: IDBObjectStore) => IDBRequest<T>,
): Promise<T | null> {
  const database = await open()
  if (!database) return null
  return new Promise(done => {
    try {
      const transaction = database.transaction(PHOTOS, mode)
      const asked = work(transaction.objectStore(PHOTOS))
      transaction.oncomplete = () => done(asked.result)
      transaction.onerror = transaction.onabort = () => done(null)
    } catch {
      done(null)
    }
  })
}

const newId = () => `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`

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
      for (const id of asked.result) if (!keep.has(String(id))) photos.delete(id)
    }
    return asked
  })
}
