/*
 * Checks the language guess and the offer to translate that rests on it.
 */
import { expect, it } from 'vitest'
import { guessLanguage, hasWords, worthTranslating } from './guess'

// Null also means a tie: "de" scores one point for both Spanish and Turkish, and "ok" none
// anywhere.
it.each([
  ['Сегодня такой закат', 'ru'],
  ['Мәтін', 'kk'],
  ['Жаңы', 'ky'],
  ['Ҷавоб', 'tg'],
  ['Ўзбекча', 'uz'],
  ['Як справи, їжаче?', null],
  ['Привіт', null],
  ['Thanks, see you tomorrow', 'en'],
  ['I don’t know who’s there', 'en'],
  ['Danke, bis morgen', 'de'],
  ['merci', 'fr'],
  ['de', null],
  ['ok', null],
  ['Oʻzbekiston', 'uz'],
  ["Toshkent tog'i", 'uz'],
  ['¿Dónde?', 'es'],
  ['Işık', 'tr'],
  ['مرحبا', 'ar'],
  ['你好', 'zh'],
  ['👍 12', null],
])('guesses the language of "%s": %s', (text, language) => expect(guessLanguage(text)).toBe(language))

it('offers what has words in another language, but for those that nobody translates', () => {
  expect(hasWords('https://example.com 1')).toBe(false)
  // An unknown language still counts as another one, so "ok" is offered; "Thanks a lot" is already
  // in the target.
  const worth = ['ok', 'Привет', 'Жаңы', 'Ҷавоб', 'Thanks a lot'].map(text => worthTranslating(text, 'en'))
  expect(worth).toEqual([true, true, false, false, false])
})
