/** A piece of a text without half an emoji at its ends: it shows as a box, and servers refuse it for good. */
export const cutText = (text: string, from: number, to?: number) =>
  text.slice(from, to).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '')
