import { afterEach, expect, it } from 'vitest'
import { createWordFilter, hasObjectionable, setFilterObjectionable, shownText } from './objectionable'
import { STEMS } from './objectionable-stems'

afterEach(() => setFilterObjectionable(true))

// Harmless, so that the words themselves stand in one file only.
const { mask } = createWordFilter(['rude', 'чуш[ьи]', 'зуд', 'рукав', 'ок'])

it.each([
  ['Oh, RUDE! Really?', 'Oh, •••! Really?'],
  ['rrruuudddeee-off', '•••-off'],
  ['перечушь и подчушить', '••• и •••'],
  ['беззуд, pykaв', '•••, •••'],
  ['ну на рукав', 'ну на •••'],
  ['чушка, crude, ок', 'чушка, crude, ок'],
])('%s', (text, masked) => expect(mask(text)).toBe(masked))

it('leaves harmless words alone', () => {
  const tricky =
    'перебить перебежать перебор бляха бляшка педикюр мандарин мудрость сукно худой хулиган гондола ' +
    'shiitake Nigeria Niger fagotto Scunthorpe cocktail небо хлеб колебать потребитель застрахуй'
  expect(tricky.split(' ').filter(hasObjectionable)).toEqual([])
})

it('masks what others write, as long as the reader wants it', () => {
  const word = STEMS.find(stem => /^[a-z]{4,}$/.test(stem))!
  expect([shownText(word, false), shownText(word, true)]).toEqual(['•••', word])
  setFilterObjectionable(false)
  expect([shownText(word, false), hasObjectionable(word)]).toEqual([word, true])
})
