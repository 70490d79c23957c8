/** How light a colour of six hexadecimal digits is, from 0 to 1. Anything else counts as light. */
export function luminance(color: unknown): number {
  const digits = /^#?([\da-f]{6})$/i.exec(String(color))?.[1]
  if (!digits) return 1
  const value = Number.parseInt(digits, 16)
  return (0.299 * (value >> 16) + 0.587 * ((value >> 8) & 255) + 0.114 * (value & 255)) / 255
}
