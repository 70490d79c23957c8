import type { EditResult } from '@/lib/text/format'

/** Where two texts begin to differ, and how much of their ends is the same again. */
function difference(before: string, after: string) {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let same = 0
  while (same < shorter - start && before.at(-1 - same) === after.at(-1 - same)) same++
  return { start, same }
}

/**
 * Changes a field's text as if it had been typed, so that Ctrl+Z takes it back: a field forgets what it could undo when
 * a script sets its value. The field must have the focus.
 */
export function typeInto(field: HTMLTextAreaElement, { text, selection }: EditResult) {
  const before = field.value
  if (text !== before) {
    const { start, same } = difference(before, text)
    const words = text.slice(start, text.length - same)
    field.setSelectionRange(start, before.length - same)
    const typed = words ? document.execCommand('insertText', false, words) : document.execCommand('delete')
    if (!typed || field.value !== text) field.value = text
  }
  field.setSelectionRange(selection.start, selection.end)
}
