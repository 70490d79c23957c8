import { beforeEach, expect, test, vi } from 'vitest'
import { dropPending, PENDING_INVITE_KEY as KEY, keepPending, takePending } from './pending'

const page = new Map<string, string>()
beforeEach(() => {
  page.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => page.get(key) ?? null,
    setItem: (key: string, text: string) => page.set(key, text),
    removeItem: (key: string) => page.delete(key),
  })
})

/**
 * An entry as it is stored, aged by the given minutes around the limit of 60.
 */
const kept = (minutes: number) => JSON.stringify({ value: 'ann', at: Date.now() - minutes * 60_000 })

test.each([
  [kept(59), 'ann'],
  [kept(61), null],
  ['{"value":"ann"}', null],
  ['bare_text', 'bare_text'],
  ['12345', '12345'],
  ['', null],
])('%j is handed out as %j, and once', (text, value) => {
  page.set(KEY, text)
  // The second call finds nothing, because the first removes the entry even when it has expired.
  expect([takePending(KEY, 'me'), takePending(KEY, 'me')]).toEqual([value, null])
})

test('a sign-out forgets what was kept', () => {
  keepPending(KEY, 'ann')
  dropPending()
  expect(takePending(KEY, 'me')).toBeNull()
})

test('what one person was looking at waits for them alone', () => {
  keepPending(KEY, 'ann', 'me')
  dropPending('other')
  expect([takePending(KEY, 'other'), takePending(KEY, 'me')]).toEqual([null, 'ann'])
  keepPending(KEY, 'ann', 'me')
  dropPending('me')
  expect(takePending(KEY, 'me')).toBeNull()
})
