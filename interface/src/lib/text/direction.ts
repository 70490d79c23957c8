/**
 * Finds a text's direction from its first letter that has one.
 */
export type Direction = 'ltr' | 'rtl'

const RTL =
  '\\u05BE\\u05C0\\u05C3\\u05C6\\u05D0-\\u05FF\\u0608\\u060B\\u060D\\u061B-\\u064A\\u066D-\\u066F\\u0671-\\u06D5' +
  '\\u06E5\\u06E6\\u06EE\\u06EF\\u06FA-\\u070D\\u0710-\\u08FF\\uFB1D-\\uFDFF\\uFE70-\\uFEFF'
const LTR =
  'A-Za-z\\u00C0-\\u02B8\\u0370-\\u03FF\\u0400-\\u052F\\u0531-\\u058F\\u0900-\\u0DFF\\u0E00-\\u0FFF\\u10A0-\\u10FF' +
  '\\u1E00-\\u1FFF\\u3040-\\u30FF\\u3400-\\u9FFF\\uAC00-\\uD7AF'

/**
 * Only the right-to-left class is captured, so a match without `found[1]` is left-to-right: `12
 * abc` skips to `a` and gives `ltr`.
 */
const STRONG = new RegExp(`([${RTL}])|[${LTR}]`)

/** The direction of the first letter; digits and punctuation have none. */
export function firstStrongDir(text: string): Direction | null {
  const found = STRONG.exec(text)
  return found && (found[1] ? 'rtl' : 'ltr')
}
