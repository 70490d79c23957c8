/*
 * Checks that a failed opening isn't remembered: that call gets null, and the next one opens the
 * database anew.
 */
import { IDBFactory } from 'fake-indexeddb'
import { afterEach, expect, test, vi } from 'vitest'
import { openDatabase } from './database'

afterEach(() => void vi.unstubAllGlobals())

test('a database that fails to open once is asked for again', async () => {
  const real = new IDBFactory()
  let failing = true
  const open = (name: string, version: number) => {
    // Thrown at once instead of told through `onerror`, so it is the `catch` around the opening
    // that answers null.
    if (failing) throw new DOMException('', 'UnknownError')
    return real.open(name, version)
  }
  vi.stubGlobal('indexedDB', { open })
  const kept = openDatabase('velmo', 'photos')
  const keep = () => kept('readwrite', records => records.put('a photo', 'one'))
  expect(await keep()).toBeNull()
  failing = false
  // `put` answers with the record's key, not with the photo.
  expect(await keep()).toBe('one')
  expect(await kept('readonly', records => records.get('one'))).toBe('a photo')
})
