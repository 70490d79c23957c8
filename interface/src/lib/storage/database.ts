/** Runs one transaction. Null: the database can't be had, or the transaction failed. */
export type Database = <T>(
  mode: IDBTransactionMode,
  work: (records: IDBObjectStore) => IDBRequest<T>,
) => Promise<T | null>

/**
 * A table of the page's own database, for what is too large for `storage` or must be on the disk at once. Unless it is
 * `strict` the system may still hold it when the power goes.
 */
export function openDatabase(
  name: string,
  table: string,
  durability: IDBTransactionDurability = 'default',
): Database {
  let opening: Promise<IDBDatabase | null> | null = null

  const ask = () =>
    new Promise<IDBDatabase | null>(done => {
      try {
        const asked = indexedDB.open(name, 1)
        asked.onupgradeneeded = () => {
          if (!asked.result.objectStoreNames.contains(table)) asked.result.createObjectStore(table)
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

  function open(): Promise<IDBDatabase | null> {
    opening ??= ask().then(database => {
      // The next one who needs it asks again.
      if (!database) opening = null
      return database
    })
    return opening
  }

  return async (mode, work) => {
    const database = await open()
    if (!database) return null
    return new Promise(done => {
      try {
        const transaction = database.transaction(table, mode, { durability })
        const asked = work(transaction.objectStore(table))
        transaction.oncomplete = () => done(asked.result)
        transaction.onerror = transaction.onabort = () => done(null)
      } catch {
        done(null)
      }
    })
  }
}
