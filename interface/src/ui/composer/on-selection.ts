import type { Selection } from '@/lib/text/format'

/**
 * Tells what is selected in a field while it has the focus. React's own event misses what neither a key nor the mouse
 * has selected, such as the handles of a touch screen.
 */
export function onSelection(field: HTMLTextAreaElement, tell: (selection: Selection) => void): () => void {
  const hear = () => {
    if (document.activeElement === field) tell({ start: field.selectionStart, end: field.selectionEnd })
  }
  document.addEventListener('selectionchange', hear)
  return () => document.removeEventListener('selectionchange', hear)
}
