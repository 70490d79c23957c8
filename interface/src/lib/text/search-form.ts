import { latinDigits } from './digits'

/** Signs that keyboards write differently, and how searches read them all: one for one, so that hits keep their place. */
const ALIKE: readonly [RegExp, string][] = [
  [/[İı]/g, 'i'],
  [/[Ёё]/g, 'е'],
  [/ي/g, 'ی'],
  [/ك/g, 'ک'],
  [/[ʻʼ‘’`]/g, "'"],
  [/[‐-―−]/g, '-'],
  [/[\s\u200C]/g, ' '],
]

/** A text as searches compare it, in any letter case and from any keyboard. The server has `app.search_form`. */
export function searchForm(text: string): string {
  const read = ALIKE.reduce((read, [signs, one]) => read.replace(signs, one), text.normalize())
  return latinDigits(read).toLowerCase()
}

/** Whether the text has the searched words, given in their search form. */
export const hasWords = (text: string, words: string) => searchForm(text).includes(words)
