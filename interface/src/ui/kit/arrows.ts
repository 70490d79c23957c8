/**
 * Finds where an arrow key leads from the rectangles alone, given in reading order. Two boxes
 * share a line when the middle of either lies strictly within the other's height.
 */
type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>

const middle = ({ top, bottom }: Box) => (top + bottom) / 2
const centre = ({ left, right }: Box) => (left + right) / 2

const crosses = (line: Box, box: Box) => line.top < middle(box) && middle(box) < line.bottom
const shareLine = (a: Box, b: Box) => crosses(a, b) || crosses(b, a)

/** Up and down lead to the next line, there to what is nearest; left and right stay in the line. -1: nothing there. */
export function arrowTarget(boxes: readonly Box[], from: number, key: string, rtl = false): number {
  const here = boxes[from]
  if (!here) return -1
  const across = { ArrowRight: rtl ? -1 : 1, ArrowLeft: rtl ? 1 : -1 }[key]
  if (across) {
    const next = boxes[from + across]
    return next && shareLine(here, next) ? from + across : -1
  }
  const step = { ArrowDown: 1, ArrowUp: -1 }[key]
  if (!step) return -1
  let at = from + step
  while (boxes[at] && shareLine(here, boxes[at]!)) at += step
  const line = boxes[at]
  if (!line) return -1
  const off = (index: number) => Math.abs(centre(boxes[index]!) - centre(here))
  let best = at
  // From centre 150 to centres 45, 145 and 245 the offsets are 105, 5 and 95, so the second wins.
  // On a tie the box met first stays.
  for (let next = at; boxes[next] && shareLine(line, boxes[next]!); next += step)
    if (off(next) < off(best)) best = next
  return best
}
