/*
 * Checks that a quote made from a selection reads back as the words that were selected.
 */
import { expect, it } from 'vitest'
import { QUOTE_MAX, quoteFragment } from './quote'
import { parseRich, quotePlain } from './rich'

const table = 'Plan:\n| Who | What |\n|---|---|\n| Anna | **bring the big map** |'

/** Quotes words that a reader sees, also when they were selected from their end. */
function quoted(body: string, words: string) {
  // Offsets count in the plain text a reader sees, not in the body with its marks.
  const start = parseRich(body).plain.indexOf(words)
  const end = start + words.length
  expect(quoteFragment(body, { start: end, end: start })).toBe(quoteFragment(body, { start, end }))
  return quoteFragment(body, { start, end })
}

it.each([
  [table, 'the big map'],
  ['See **you** at __seven__', 'you at seven'],
  ['Old 👍 new', '👍'],
])('shows exactly the words that were quoted from %s', (body, words) => {
  expect(quotePlain(quoted(body, words), body)).toBe(words)
})

it('quotes everything without a selection, nothing for spaces, and no half emoji', () => {
  expect(quoteFragment(' hello ')).toBe('hello')
  expect(quoteFragment('a   b', { start: 2, end: 3 })).toBe('')
  // The emoji takes two units and would end one past `QUOTE_MAX`, so it is dropped whole.
  expect(quoteFragment(`${'a'.repeat(QUOTE_MAX - 1)}👍`)).toBe('a'.repeat(QUOTE_MAX - 1))
})
