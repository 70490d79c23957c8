/*
 * Checks that an undefined decoration falls back to the kind's own, null means none, and
 * `constructor` finds no inherited object property.
 */
import { expect, it } from 'vitest'
import { orbitForConversation } from './orbits'

it.each([
  ['channel', undefined, 'velmo'],
  ['group', undefined, 'teal'],
  ['dm', undefined, null],
  ['channel', null, null],
  ['group', 'crown', 'crown'],
  ['dm', 'mint', 'mint'],
  ['group', 'constructor', null],
] as const)('a %s with the decoration %j wears %j', (kind, decoration, orbit) =>
  expect(orbitForConversation({ kind, decoration })).toBe(orbit),
)
