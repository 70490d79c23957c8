import type { StartTexts } from '@/i18n/start-texts'
import { snippetOf } from '@/lib/text/snippet'
import { cardWords } from './preview'

/** What a found message says, around the words that were searched for. */
export const hitWords = (body: string, query: string, text: StartTexts) =>
  cardWords(body, text) ?? snippetOf(body, query)
