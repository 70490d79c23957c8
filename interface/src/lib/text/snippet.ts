import { cutText } from './cut'
import { parseRich, plainText } from './rich'
import { searchForm } from './search-form'

const LENGTH = 120
const BEFORE = 30
/** A match that starts later is shown with what stands around it. */
const EARLY = 40

const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

/** What is searched for, as `snippetOf` shows messages. */
export const soughtWords = (query: string) => oneLine(parseRich(query).plain)

/** The part of a message that shows why a search found it. */
export function snippetOf(body: string, query: string): string {
  const text = oneLine(plainText(body))
  const at = searchForm(text).indexOf(searchForm(soughtWords(query)))
  return at > EARLY ? `…${cutText(text, at - BEFORE, at - BEFORE + LENGTH)}` : cutText(text, 0, LENGTH)
}
