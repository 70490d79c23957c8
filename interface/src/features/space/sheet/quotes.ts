/** Where the quotes that open at `start` close, and below 0 when they never do. A doubled quote is one of the text. */
export function closingQuote(text: string, start: number): number {
  let end = text.indexOf('"', start + 1)
  while (end >= 0 && text[end + 1] === '"') end = text.indexOf('"', end + 2)
  return end
}

/** The text in the quotes that open at `start`. */
export const textInQuotes = (text: string, start: number, end: number): string =>
  text.slice(start + 1, end < 0 ? undefined : end).replaceAll('""', '"')
