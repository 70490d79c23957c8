import { createSetting } from '@/lib/storage/setting'
import { useStore } from '@/lib/store'
import { STEMS } from './objectionable-stems'

const MASK = '•••'

const PREFIXES = 'на по за от до пере вы при под раз рас без бес из'.split(' ')

/** Latin letters and digits that are read as Cyrillic ones. */
const LOOK_ALIKE = new Map([...'abcehkmoptxy01346'].map((char, index) => [char, 'авсенкмортхуоиечб'[index]!]))

const WORDS = /[\p{L}\p{N}]+/gu

const single = (letters: string) => letters.replace(/(.)\1+/gu, '$1')

/** Finds words that begin with one of the stems, also after a prefix or in letters that only look right. */
export function createWordFilter(stems: readonly string[]) {
  // Where a prefix ends as the stem begins, the two letters have become one.
  const joined = PREFIXES.flatMap(prefix =>
    stems.filter(stem => prefix.endsWith(stem[0]!)).map(stem => prefix + stem.slice(1)),
  )
  const pattern = new RegExp(`^(?:(?:${PREFIXES.join('|')})?(?:${stems.join('|')})|${joined.join('|')})`)

  function isMeant(word: string): boolean {
    const plain = single(word.toLowerCase())
    if ([...plain].length < 3) return false
    const read = single([...word.toLowerCase()].map(char => LOOK_ALIKE.get(char) ?? char).join(''))
    return pattern.test(plain) || pattern.test(read)
  }
  return {
    has: (text: string) => (text.match(WORDS) ?? []).some(isMeant),
    mask: (text: string) => text.replace(WORDS, word => (isMeant(word) ? MASK : word)),
  }
}

/** Whatever the setting says: `hasObjectionable` is for names that somebody types. */
export const { has: hasObjectionable, mask: maskObjectionable } = createWordFilter(STEMS)

const filter = createSetting(
  'velmo.filter.objectionable',
  text => text !== 'off',
  on => (on ? 'on' : 'off'),
)

export const filterObjectionable = filter.get
export const setFilterObjectionable = filter.set
export const useObjectionableFilter = () => useStore(filter)

/** A message's words as the reader wants them; one's own stay as they were written. */
export const shownText = (text: string, mine: boolean) =>
  !mine && text && filter.get() ? maskObjectionable(text) : text
