/** Reading what others wrote as JSON. */
export type Plain = Record<string, unknown>

/**
 * Null and arrays also have the type 'object', so both are ruled out separately.
 */
export const isPlain = (value: unknown): value is Plain =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/**
 * Other values become empty text; numbers are not converted.
 */
export const asText = (value: unknown) => (typeof value === 'string' ? value : '')

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
