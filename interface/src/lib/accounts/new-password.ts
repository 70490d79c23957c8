export const PASSWORD_MIN = 8
export const PASSWORD_MAX = 128

export type NewPassword = { current: string; next: string; repeat: string }
type PasswordProblem = 'current_empty' | 'too_short' | 'too_long' | 'edge_spaces' | 'same' | 'mismatch'

const EDGE = /^[\s\u200B-\u200D\u2060\uFEFF]+|[\s\u200B-\u200D\u2060\uFEFF]+$/g

/** Without what a copy may have put around a code: whoever types it later doesn't know of that. */
export const withoutEdges = (text: string) => text.replace(EDGE, '')

/** What keeps the new access code from being sent; null: nothing. */
export function checkNewPassword({ current, next, repeat }: NewPassword): PasswordProblem | null {
  if (!current) return 'current_empty'
  if (next.length < PASSWORD_MIN) return 'too_short'
  if (next.length > PASSWORD_MAX) return 'too_long'
  if (withoutEdges(next) !== next) return 'edge_spaces'
  if (next === current) return 'same'
  return repeat === next ? null : 'mismatch'
}

/** What to say of it while the person still types. */
export function visibleProblem(fields: NewPassword): Exclude<PasswordProblem, 'current_empty'> | null {
  const { next, repeat } = fields
  const problem = checkNewPassword(fields)
  if (problem === 'current_empty') return null
  if (problem === 'too_short' && !repeat) return null
  if (problem === 'mismatch' && repeat.length < next.length) return null
  return problem
}

/** What a keyboard or a copy may have made of a code: invisible characters, other dashes and blanks. */
const cleaned = (text: string) =>
  text
    .replace(/[\u200B-\u200D\u2060\uFEFF]/g, '')
    .replace(/[\u2010-\u2015\u2212\uFE58\uFE63\uFF0D]/g, '-')
    .replace(/\u00A0/g, ' ')
    .trim()

/** An access code as it was typed, then as it may have been meant. */
export const readingsOf = (typed: string): string[] => [
  ...new Set([typed, ...[withoutEdges(typed), cleaned(typed)].filter(code => code.length >= PASSWORD_MIN)]),
]
