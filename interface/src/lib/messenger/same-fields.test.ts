import { expect, it } from 'vitest'
import { keepSame, sameFields } from './same-fields'

const list = [1]

it.each([
  [{ a: 1, b: list }, { b: list, a: 1 }, true],
  [{ a: 1 }, { a: 1, b: 2 }, false],
  [{ a: 1, b: 2 }, { a: 1 }, false],
  [{ a: undefined }, { b: undefined }, false],
  [{ a: [1] }, { a: [1] }, false],
])('compares %j with %j', (a, b, same) => {
  expect(sameFields<object>(a, b)).toBe(same)
})

it('makes a fresh list of the objects that were shown', () => {
  const shown = [
    { id: 'a', n: 1 },
    { id: 'b', n: 1 },
  ]
  expect(keepSame(shown, structuredClone(shown))).toBe(shown)
  const fresh = keepSame(shown, [
    { id: 'b', n: 1 },
    { id: 'a', n: 2 },
  ])
  expect(fresh[0]).toBe(shown[1])
  expect(fresh[1]).toEqual({ id: 'a', n: 2 })
  expect(keepSame(shown, shown.slice(0, 1))).toHaveLength(1)
})
