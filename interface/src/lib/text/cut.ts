/** A piece of a text without half an emoji at its ends: it shows as a box, and servers refuse it for good. */
export const cutText = (text: string, from: number, to = text.length) =>
  text.slice(from, placeToCut(text, to)).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '')

const EMOJI =
  /\p{RI}\p{RI}|\p{Emoji}(?:\p{EMod}|\uFE0F\u20E3?|[\u{E0020}-\u{E007F}]+)?(?:\u200D\p{Emoji}(?:\p{EMod}|\uFE0F)?)*/gu
const LONGEST_EMOJI = 40

/** The last place up to `limit` where a text can end without cutting an emoji, also one of several people, in two. */
export function placeToCut(text: string, limit: number): number {
  if (text.length <= limit) return text.length
  const from = Math.max(0, limit - LONGEST_EMOJI)
  for (const { index, 0: emoji } of text.slice(from, limit + LONGEST_EMOJI).matchAll(EMOJI)) {
    const start = from + index
    if (start >= limit) break
    if (start + emoji.length > limit && start > 0) return start
  }
  return limit
}
