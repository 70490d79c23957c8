import type { VirtualizerHandle } from 'virtua'

/** Of what one sees of the list: a row that fills so much can be read, however little of the row itself that is. */
const SHARE = 0.2

type List = Pick<VirtualizerHandle, 'findItemIndex' | 'getItemOffset' | 'getItemSize'>

/**
 * Which of a list's rows can be read: those wholly in view, and those that fill a good part of it. All places are those
 * in the scrolled box: `start` is where the first row begins, `from` and `to` where the view does and ends.
 */
export function rowsInView(list: List, count: number, start: number, from: number, to: number): number[] {
  const found: number[] = []
  for (let row = list.findItemIndex(from); row < count; row++) {
    const top = start + list.getItemOffset(row)
    if (top >= to) break
    const bottom = top + list.getItemSize(row)
    const seen = Math.min(bottom, to) - Math.max(top, from)
    const isWhole = top >= from && bottom <= to
    if (seen > 0 && (isWhole || seen >= SHARE * (to - from))) found.push(row)
  }
  return found
}
