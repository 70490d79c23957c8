import { createSetting } from '@/lib/storage/setting'
import { useStore } from '@/lib/store'
import { linkSpans, type SpanKind } from '@/lib/text/spans'
import { DOUBLED, HARMLESS, STEMS } from './objectionable-stems'

const MASK = '•••'

const PREFIXES = 'на по за от до пере вы при под раз рас без бес из'.split(' ')

/** Latin letters and digits that are read as Cyrillic ones. */
const LOOK_ALIKE = new Map([...'abcehkmoptxy01346'].map((char, index) => [char, 'авсенкмортхуоиечб'[index]!]))

const WORDS = /[\p{L}\p{N}]+/gu

const single = (letters: string) => letters.replace(/(.)\1+/gu, '$1')

/** After two letters a digit is one, as in the number of a flight. */
const NUMBERED = /^..+\d/u

/** Finds the words that the stems describe, also after a prefix or in letters that only look right. */
export function createWordFilter(
  stems: readonly string[],
  doubled: readonly string[] = [],
  harmless: readonly string[] = [],
) {
  // Where a prefix ends as the stem begins, the two letters have become one.
  const joined = PREFIXES.flatMap(prefix =>
    stems.filter(stem => prefix.endsWith(stem[0]!)).map(stem => prefix + stem.slice(1)),
  )
  const pattern = new RegExp(`^(?:(?:${PREFIXES.join('|')})?(?:${stems.join('|')})|${joined.join('|')})$`)

  const asWritten = new RegExp(`^(?:${doubled.join('|')})$`)
  const letThrough = new RegExp(`^(?:${harmless.join('|')})$`)

  function isMeant(word: string): boolean {
    const small = word.toLowerCase()
    if (letThrough.test(small)) return false
    if (asWritten.test(small)) return true
    const plain = single(small)
    if ([...plain].length < 3) return false
    if (pattern.test(plain)) return true
    if (NUMBERED.test(word)) return false
    const read = single([...small].map(char => LOOK_ALIKE.get(char) ?? char).join(''))
    return pattern.test(read)
  }
  return {
    has: (text: string) => (text.match(WORDS) ?? []).some(isMeant),
    mask: (text: string) => text.replace(WORDS, word => (isMeant(word) ? MASK : word)),
  }
}

const words = createWordFilter(STEMS, DOUBLED, HARMLESS)

/** Whatever the setting says: for names that somebody types. */
export const hasObjectionable = words.has

const OPENS: readonly SpanKind[] = ['link', 'mention']

const CLEAN_KEPT = 500
const clean = new Set<string>()

/** A bubble asks for its words more than once, and nearly all are clean. */
function isClean(text: string): boolean {
  if (clean.has(text)) return true
  if (words.has(text)) return false
  clean.add(text)
  if (clean.size > CLEAN_KEPT) clean.delete(clean.keys().next().value!)
  return true
}

/** Links and mentions stay: cut, they would open something else. */
export function maskObjectionable(text: string): string {
  if (isClean(text)) return text
  let shown = ''
  let done = 0
  for (const { start, end, kind } of linkSpans(text)) {
    if (!OPENS.includes(kind)) continue
    shown += words.mask(text.slice(done, start)) + text.slice(start, end)
    done = end
  }
  return shown + words.mask(text.slice(done))
}

const filter = createSetting(
  'velmo.filter.objectionable',
  text => text !== 'off',
  on => (on ? 'on' : 'off'),
  { shared: true },
)

export const filterObjectionable = filter.get
export const setFilterObjectionable = filter.set
export const useObjectionableFilter = () => useStore(filter)

/** A message's words as the reader wants them; one's own stay as they were written. */
export const shownText = (text: string, mine: boolean) =>
  !mine && text && filter.get() ? maskObjectionable(text) : text
