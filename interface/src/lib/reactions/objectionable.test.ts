import { afterEach, expect, it } from 'vitest'
import { createWordFilter, hasObjectionable, setFilterObjectionable, shownText } from './objectionable'
import { STEMS } from './objectionable-stems'

afterEach(() => setFilterObjectionable(true))

// Harmless, so that the words themselves stand in one file only.
const { mask } = createWordFilter(['rude', 'чуш[ьи].*', 'зуд', 'рукава?', 'охи.*', 'ок'])

it.each([
  ['Oh, RUDE! Really?', 'Oh, •••! Really?'],
  ['rrruuudddeee-off', '•••-off'],
  ['перечушь и подчушить', '••• и •••'],
  ['беззуд, pykaв', '•••, •••'],
  ['ну на рукав', 'ну на •••'],
  ['чушка, crude, ок', 'чушка, crude, ок'],
  ['рукава, рукавица, Рукавишников', '•••, рукавица, Рукавишников'],
  ['4yши, flight OX140', '•••, flight OX140'],
])('%s', (text, masked) => expect(mask(text)).toBe(masked))

it('leaves harmless words alone', () => {
  const tricky =
    'перебить перебежать перебор бляха бляшка педикюр мандарин мудрость сукно худой хулиган гондола ' +
    'Nigar Сукиасян Сукин Суканов Shital Shitov Блягоз Пидоренко XY310 ' +
    'shiitake Nigeria Niger fagotto Scunthorpe cocktail небо хлеб колебать потребитель застрахуй'
  expect(tricky.split(' ').filter(hasObjectionable)).toEqual([])
})

it('masks what others write, as long as the reader wants it', () => {
  const word = /^[a-z]{4,}/.exec(STEMS.find(stem => /^[a-z]{4,}/.test(stem))!)![0]
  expect([shownText(word, false), shownText(word, true)]).toEqual(['•••', word])
  const link = `https://velmo.app/j/${word} @${word} ${word}.com`
  expect(shownText(`${word} ${link}`, false)).toBe(`••• ${link}`)
  setFilterObjectionable(false)
  expect([shownText(word, false), hasObjectionable(word)]).toEqual([word, true])
})
