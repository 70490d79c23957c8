const LINK = /https?:\/\/\S+/gi

/** The links stand in rows of their own, and what is left needs no gaps where they were. */
export function splitDescription(description: string) {
  const text = description
    .replace(LINK, '')
    .replace(/[ \t]+(?=\n)/g, '')
    .replace(/\n{2,}/g, '\n')
    .trim()
  return { text, links: description.match(LINK) ?? [] }
}
