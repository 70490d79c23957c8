const FSI = '\u2068'
const PDI = '\u2069'

const BIDI = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/
const ALL_BIDI = new RegExp(BIDI, 'g')
const BIDI_ESCAPE = /\\u(?:061c|200[ef]|202[a-e]|206[6-9])/i
const LINK_INVISIBLES = /[\u061C\u200B\u200E\u200F\u202A-\u202E\u2060\u2066-\u2069\uFEFF]/g

/** `display_name`, `via_title`, `last_sender`: whatever an answer calls the names of people, places and files. */
const NAME_KEY = /(?:^|_)(?:name|title|author|sender)$/

export const hasBidiControls = (text: string) => BIDI.test(text)

export const stripBidi = (text: string) => text.replace(ALL_BIDI, '')

export const stripLinkInvisibles = (text: string) => text.replace(LINK_INVISIBLES, '')

/** For a name inside other text: it can't turn the words around it. */
export const isolate = (text: string) => FSI + stripBidi(text) + PDI

/** The JSON text of an answer, with no direction controls left in people's, chats' and files' names. */
export function cleanNamesInJson(json: string): string {
  if (!BIDI.test(json) && !BIDI_ESCAPE.test(json)) return json
  try {
    return JSON.stringify(
      JSON.parse(json, (key, value) =>
        typeof value === 'string' && NAME_KEY.test(key) ? stripBidi(value) : value,
      ),
    )
  } catch {
    return json
  }
}

/** The same for what didn't come as an answer, such as a live row. */
export const cleanNames = <T extends object>(value: T): T =>
  JSON.parse(cleanNamesInJson(JSON.stringify(value)))
