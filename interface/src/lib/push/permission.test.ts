/*
 * Checks how the system's answers about notifications are sorted into permissions, and how long a
 * dismissed line stays away.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { isPushRowHidden, permissionOf, readPushPermission } from './permission'

afterEach(() => vi.unstubAllGlobals())

it.each([
  [null, 'none'],
  [{ status: 'granted' }, 'granted'],
  [{ status: 'denied', granted: true }, 'granted'],
  [{ status: 'undetermined', canAskAgain: true }, 'ask'],
  [{ status: 'denied', canAskAgain: true }, 'denied'],
  [{ status: 'denied' }, 'blocked'],
])('reads the system’s answer %o as %s', (answer, permission) => {
  expect(permissionOf(answer)).toBe(permission)
})

it('has nothing to ask for here', async () => {
  expect(await readPushPermission()).toBe('none')
})

// On day 100 a line hidden on day 71 is 29 days old and stays hidden; one from day 69 is 31 days
// old and returns. "soon" and a missing entry both become NaN, which is below no limit.
it('brings the hidden line back after thirty days', () => {
  const day = 24 * 3_600_000
  const hiddenAfter = (stored: string | null) => {
    vi.stubGlobal('localStorage', { getItem: () => stored })
    return isPushRowHidden(100 * day)
  }
  expect([String(71 * day), String(69 * day), 'soon', null].map(hiddenAfter)).toEqual([
    true,
    false,
    false,
    false,
  ])
})
