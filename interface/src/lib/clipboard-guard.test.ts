// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { copyText } from './clipboard'
import { copySecret, forgetSecretLater } from './clipboard-guard'

let clipboard: string
let permission: string
beforeEach(() => {
  // The clock is faked along with the timers, so the guard's grace period is measured in advanced
  // time too.
  vi.useFakeTimers()
  clipboard = ''
  permission = 'granted'
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  Object.assign(navigator, {
    clipboard: {
      writeText: async (text: string) => {
        clipboard = text
      },
      readText: async () => clipboard,
    },
    permissions: { query: async () => ({ state: permission }) },
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The async form lets promises settle as well: the check awaits the permission, the reading and
 * the writing.
 */
const minute = () => vi.advanceTimersByTimeAsync(60_000)

// A blur alone makes the guard read before it empties. Case and white space don't count in the
// comparison, so "ONE\n two" is still the secret; without permission to read, the clipboard is
// left as it is.
test.each([
  ['stayed', 'granted', 'one two', ''],
  ['stayed', 'denied', 'one two', ''],
  ['was away', 'granted', 'ONE\n two', ''],
  ['was away', 'granted', 'something else', 'something else'],
  ['was away', 'denied', 'one two', 'one two'],
])('whoever %s, with reading %s and %j copied, finds %j', async (where, state, holds, left) => {
  permission = state
  expect(await copySecret('one two')).toBe(true)
  if (where === 'was away') dispatchEvent(new Event('blur'))
  // Set directly and not through `copyText`, so the guard hears nothing of the change.
  clipboard = holds
  await minute()
  expect(clipboard).toBe(left)
})

test('the check waits for the person, and a newer secret takes the place of an older one', async () => {
  await copySecret('one two')
  await vi.advanceTimersByTimeAsync(30_000)
  await copySecret('three four')
  // A minute after the first secret: its timer was called off by the second, which has 30 seconds
  // left.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(clipboard).toBe('three four')
  vi.mocked(document.hasFocus).mockReturnValue(false)
  dispatchEvent(new Event('blur'))
  // The time runs out without focus, so the check only starts to wait for it.
  await minute()
  expect(clipboard).toBe('three four')
  vi.mocked(document.hasFocus).mockReturnValue(true)
  dispatchEvent(new Event('focus'))
  await vi.advanceTimersByTimeAsync(0)
  expect(clipboard).toBe('')
})

test('what was copied in the page since is kept, by a button too', async () => {
  await copySecret('one two')
  // Past the grace period, within which a copy would be taken for the secret's own.
  await vi.advanceTimersByTimeAsync(10_000)
  await copyText('a message')
  await minute()
  expect(clipboard).toBe('a message')
})

test('what somebody else put there is emptied only where it can be read', async () => {
  permission = 'denied'
  clipboard = 'one two'
  // With `own` false the guard must see the words on the clipboard before it empties it, even if
  // the person never left.
  forgetSecretLater('one two', { own: false })
  await minute()
  expect(clipboard).toBe('one two')
})
