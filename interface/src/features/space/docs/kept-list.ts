import { storage } from '@/lib/storage/storage'
import { storeSafely } from './last-writes'

type Row = { id: string }

const isRow = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && typeof (value as Row).id === 'string'

/** A list in the page's storage, which other tabs change too. As long as nobody does, its rows stay the same objects. */
export function createKeptList<T extends Row>(key: string) {
  let text: string | null = null
  let rows: readonly T[] = []
  return {
    read(): readonly T[] {
      const stored = storage.get(key)
      if (stored !== text) {
        text = stored
        const found = storage.getJson<unknown>(key, [])
        rows = Array.isArray(found) ? (found.filter(isRow) as T[]) : []
      }
      return rows
    },
    /** False: there was no room. */
    write(next: readonly T[]): boolean {
      const written = JSON.stringify(next)
      if (!storeSafely(key, written)) return false
      text = written
      rows = next
      return true
    },
  }
}
