// By code point: a family counts as its people and joiners, and the digit of a keycap doesn't count.
const EMOJI =
  '[\\u{1F000}-\\u{1FAFF}\\u2600-\\u27BF\\u2300-\\u23FF\\u2B00-\\u2BFF\\u2190-\\u21FF\\u{E0020}-\\u{E007F}' +
  '\\u200D\\uFE0F\\u20E3\\u203C\\u2049\\u2122\\u2139\\u3030\\u303D\\u3297\\u3299\\u00A9\\u00AE]'

const ONLY = new RegExp(`^(?:${EMOJI}| )+$`, 'u')
const TRAILING = new RegExp(`(?<![^\\s])${EMOJI}+$`, 'u')

/** Emoji and blanks, and nothing else. */
export const isEmojiOnly = (text: string) => ONLY.test(text.trim())

/** The emoji at the end of a text, unless a word touches them. */
export const trailingEmoji = (text: string) => TRAILING.exec(text.trimEnd())?.[0] ?? ''
