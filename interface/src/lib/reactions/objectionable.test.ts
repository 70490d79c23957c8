import { afterEach, expect, it } from 'vitest'
import { hasObjectionable, maskObjectionable, setFilterObjectionable, shownText } from './objectionable'

afterEach(() => setFilterObjectionable(true))

it.each([
  ['Oh, SHIT! Really?', 'Oh, •••! Really?'],
  ['fffuuuccckkk-off', '•••-off'],
  ['переебать и подъебать', '••• и •••'],
  ['xyй, cyka', '•••, •••'],
  ['ну на хуй', 'ну на •••'],
  ['бл, ok', 'бл, ok'],
])('%s', (text, masked) => expect(maskObjectionable(text)).toBe(masked))

it('leaves harmless words alone', () => {
  const tricky =
    'перебить перебежать перебор бляха бляшка педикюр мандарин мудрость сукно худой хулиган гондола ' +
    'shiitake Nigeria Niger fagotto Scunthorpe cocktail небо хлеб колебать потребитель застрахуй'
  expect(tricky.split(' ').filter(hasObjectionable)).toEqual([])
})

it('masks what others write, as long as the reader wants it', () => {
  expect([shownText('shit', false), shownText('shit', true)]).toEqual(['•••', 'shit'])
  setFilterObjectionable(false)
  expect([shownText('shit', false), hasObjectionable('shit')]).toEqual(['shit', true])
})
