/*
 * Checks the comparisons that let unchanged objects be kept: field by field, row by row in a list,
 * and deep through plain data.
 */
import { expect, it } from 'vitest'
import { keepSame, sameData, sameFields } from './same-fields'

/**
 * Both sides of the first case hold this very array. Two separate [1] differ, as the last case
 * shows.
 */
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
  // Rows are matched by id, not by position: "b" moved but comes back as the old object.
  expect(fresh[0]).toBe(shown[1])
  expect(fresh[1]).toEqual({ id: 'a', n: 2 })
  expect(keepSame(shown, shown.slice(0, 1))).toHaveLength(1)
})

it('compares every kind of value with every other', () => {
  // A function, so that the two lists share no objects and only equal content can match.
  const kinds = () => [
    undefined,
    null,
    false,
    0,
    Number.NaN,
    '',
    'a',
    1n,
    [],
    [undefined],
    [null],
    {},
    { a: undefined },
    { a: null },
    { a: [{ b: 'c' }] },
    Object.create(null),
    new Date(0),
    new Map(),
    () => 1,
  ]
  const mine = kinds()
  // The last four kinds are the ones that aren't plain.
  const copies = kinds()
  // Whatever isn't plain data is the same only as itself.
  const plain = mine.length - 4
  for (const [i, a] of mine.entries()) {
    expect(sameData(a, a)).toBe(true)
    for (const [j, b] of copies.entries()) {
      // The indexes are compared along with the result so that a failure names the pair.
      expect([i, j, sameData(a, b)]).toEqual([i, j, i === j && i < plain])
      expect([i, j, sameData({ of: a }, { of: b })]).toEqual([i, j, i === j && i < plain])
    }
  }
})
