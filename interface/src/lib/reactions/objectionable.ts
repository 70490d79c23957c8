import { createSetting } from '@/lib/storage/setting'
import { useStore } from '@/lib/store'

const MASK = '•••'

const PREFIXES = 'на по за от до пере вы при под раз рас без бес из'.split(' ')

/** What an objectionable word begins with, letters that double up written once. */
const STEMS = [
  'ху[йеяюи]',
  'пизд',
  'еба[нтш]',
  'ебл[аои]',
  'ебу[нчт]',
  'ебн',
  'ёб',
  'ъеб',
  'у[её]б',
  'долбо[её]б',
  'бля(?![мхш])',
  'муда[кч]',
  'муди[лш]',
  'г[ао]ндон',
  'залуп',
  'шлюх',
  'пид[ао]р',
  'педик(?!ю)',
  'ублюд',
  'дроч[иу]',
  'сук[аи]',
  'мразь',
  'fuck',
  'shit(?!ake)',
  'bitch',
  'cunt',
  'ashole',
  'dickhead',
  'whore',
  'niga',
  'fagot(?![io])',
  'қотақ',
  'котак',
]

/** Where a prefix ends as the stem begins, the two letters have become one. */
const joined = PREFIXES.flatMap(prefix =>
  STEMS.filter(stem => prefix.endsWith(stem[0]!)).map(stem => prefix + stem.slice(1)),
)
const OBJECTIONABLE = new RegExp(`^(?:(?:${PREFIXES.join('|')})?(?:${STEMS.join('|')})|${joined.join('|')})`)

/** Latin letters and digits that are read as Cyrillic ones. */
const LOOK_ALIKE = new Map([...'abcehkmoptxy01346'].map((char, index) => [char, 'авсенкмортхуоиечб'[index]!]))

const single = (letters: string) => letters.replace(/(.)\1+/gu, '$1')

function isObjectionable(word: string): boolean {
  const plain = single(word.toLowerCase())
  if ([...plain].length < 3) return false
  const read = single([...word.toLowerCase()].map(char => LOOK_ALIKE.get(char) ?? char).join(''))
  return OBJECTIONABLE.test(plain) || OBJECTIONABLE.test(read)
}

const WORDS = /[\p{L}\p{N}]+/gu

/** Whatever the setting says: for names that somebody types. */
export const hasObjectionable = (text: string) => (text.match(WORDS) ?? []).some(isObjectionable)

export const maskObjectionable = (text: string) =>
  text.replace(WORDS, word => (isObjectionable(word) ? MASK : word))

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
