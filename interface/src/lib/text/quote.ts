import { cutText } from './cut'
import type { Selection } from './format'
import { parseRich, rawAt } from './rich'

export const QUOTE_MAX = 1024

/** What a selection in a message's plain text quotes of its source; without a selection, all of it. */
export function quoteFragment(body: string, selection?: Selection): string {
  const doc = parseRich(body)
  const start = Math.min(selection?.start ?? 0, selection?.end ?? 0)
  const end = Math.max(selection?.start ?? 0, selection?.end ?? 0)
  const fragment = end > start ? body.slice(rawAt(doc, start), rawAt(doc, end - 1) + 1) : body
  return cutText((fragment || body).trim(), 0, QUOTE_MAX).trim()
}
