import type { Rect } from './measure'
import type { PopoverItem } from './popover-item'

export const POPOVER_WIDTH = 264
export const POPOVER_ROW = 44
export const POPOVER_PAD = 6
export const POPOVER_GROUP_GAP = 8
const POPOVER_GAP = 6
const POPOVER_EDGE = 8
const POPOVER_MIN = 140
const LIST_MIN = 88

type Insets = { top: number; right: number; bottom: number; left: number }

type Placement = {
  left: number
  width: number
  maxHeight: number
  /** The corner from which it grows, as `transform-origin` takes it. */
  origin: string
  /** `bottom`: it stands above its anchor. */
} & ({ top: number } | { bottom: number })

type Place = {
  anchor: Rect
  frame: { width: number; height: number }
  insets: Insets
  /** How high the menu would like to be. */
  content: number
  width?: number
}

export const menuGroups = (items: readonly PopoverItem[]) => ({
  main: items.filter(({ danger }) => !danger),
  danger: items.filter(({ danger }) => danger),
})

export const popoverHeight = (main: number, danger: number) =>
  (main + danger) * POPOVER_ROW + (main && danger ? POPOVER_GROUP_GAP : 0) + 2 * POPOVER_PAD

/** How high the rows that scroll may get: the dangerous ones always stay in view. */
export function popoverListMax(maxHeight: number, main: number, danger: number) {
  const fixed = danger && danger * POPOVER_ROW + (main ? POPOVER_GROUP_GAP : 0)
  return Math.max(LIST_MIN, maxHeight - 2 * POPOVER_PAD - fixed)
}

/** Beside its anchor: below it, or above where there is more room for a menu that doesn't fit below. */
export function placePopover({ anchor, frame, insets, content, width = POPOVER_WIDTH }: Place): Placement {
  const leftmost = insets.left + POPOVER_EDGE
  const rightmost = frame.width - insets.right - POPOVER_EDGE
  const fitting = Math.max(0, Math.min(width, rightmost - leftmost))
  const onRight = anchor.x + anchor.width / 2 >= frame.width / 2
  const wished = onRight ? anchor.x + anchor.width - fitting : anchor.x
  const left = Math.max(leftmost, Math.min(wished, rightmost - fitting))

  const top = anchor.y + anchor.height + POPOVER_GAP
  const below = frame.height - insets.bottom - POPOVER_EDGE - top
  const above = anchor.y - POPOVER_GAP - (insets.top + POPOVER_EDGE)
  const goesUp = content > below && above > below
  return {
    left,
    width: fitting,
    maxHeight: Math.max(POPOVER_MIN, goesUp ? above : below),
    origin: `${onRight ? 'right' : 'left'} ${goesUp ? 'bottom' : 'top'}`,
    ...(goesUp ? { bottom: frame.height - (anchor.y - POPOVER_GAP) } : { top }),
  }
}
