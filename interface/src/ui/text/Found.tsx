import { cutRun, findRanges, type Range } from '@/lib/text/highlight'
import css from './text.module.css'

/** A run of text with the searched words marked; it stands at `at` of the text they were found in. */
export function Found({ text, at = 0, ranges }: { text: string; at?: number; ranges: readonly Range[] }) {
  if (ranges.length === 0) return text
  return cutRun(text, at, ranges).map((piece, index) =>
    piece.found ? (
      <mark key={index} className={css.found}>
        {piece.text}
      </mark>
    ) : (
      piece.text
    ),
  )
}

/** A whole text with the searched words marked. */
export const Searched = ({ text, query }: { text: string; query: string | undefined }) => (
  <Found text={text} ranges={findRanges(text, query)} />
)
