/*
 * Shows which parts of an address survive shortening and how links are collected from a text.
 */
import { expect, it } from 'vitest'
import { allLinks, firstLink, shortLink } from './short-link'

/**
 * 63 characters with the slash at 11, so 44 - 11 - 4 = 29 characters of the tail stay. In the
 * emoji row 29 would split a surrogate pair, hence 14 emoji, or 28 units.
 */
const long = `example.com/${'a'.repeat(20)}/${'b'.repeat(30)}`

it.each([
  ['https://www.example.com/a/?utm_source=x&id=5&SI=1#top', 'example.com/a/?id=5#top'],
  ['example.com/', 'example.com'],
  ['https://me:pw@Example.com:8080/a', 'example.com:8080/a'],
  ['https://ru.example/%D0%BC%D0%B8%D1%80', 'ru.example/мир'],
  ['https://ru.example/%D0', 'ru.example/%D0'],
  [long, `example.com/…${long.slice(-29)}`],
  [`example.com/a${'😀'.repeat(30)}`, `example.com/…${'😀'.repeat(14)}`],
  ['https://www.exa mple.com/', 'exa mple.com'],
  ['https://exа%mple.com/a', 'exа%mple.com/a (xn--ex%mple-3fg.com)'],
  ['https://', 'https://'],
])('%s shows as %s', (link, shown) => expect(shortLink(link)).toBe(shown))

it('lists the links of a text, each once and ready to open', () => {
  // Duplicates are compared after the scheme is added; a scheme already written keeps its
  // capitals.
  expect(allLinks('a.ru, HTTP://b.ru and a.ru')).toEqual(['https://a.ru', 'HTTP://b.ru'])
  expect(firstLink('go to example.org now')).toBe('https://example.org')
  expect(firstLink('nowhere')).toBeNull()
})
