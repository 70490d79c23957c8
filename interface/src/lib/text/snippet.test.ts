/*
 * Checks where a snippet begins and how long it gets.
 */
import { expect, it } from 'vitest'
import { snippetOf } from './snippet'

const long = 'word '.repeat(60)

it('shows a match with what stands around it, unless that is the beginning', () => {
  // A match at 40 still shows the beginning; one at 41 is cut from 11 to 131, with the ellipsis as
  // character 121.
  const at = (place: number) => snippetOf(`${'x'.repeat(place)}Lake ${long}`, ' lake')
  expect(at(40).startsWith('xxx')).toBe(true)
  expect(at(41).slice(0, 35)).toBe(`…${'x'.repeat(30)}Lake`)
  expect([at(40).length, at(41).length]).toEqual([120, 121])
})

it('reads lines and marks as one text', () => {
  expect(snippetOf('**The**\n\n  lake', 'the  LAKE')).toBe('The lake')
})
