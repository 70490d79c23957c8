/** In pixels. Slots run from left to right and then down. */
export type GridSpec = { columns: number; tile: number; gap: number; padX: number; padY: number }

const rowsOf = (count: number, { columns }: GridSpec) => Math.max(1, Math.ceil(count / columns))

/** The upper left corner of a slot. */
export const slotOrigin = (slot: number, { columns, tile, gap, padX, padY }: GridSpec) => ({
  x: padX + (slot % columns) * (tile + gap),
  y: padY + Math.floor(slot / columns) * (tile + gap),
})

export function gridHeight(count: number, grid: GridSpec): number {
  const { tile, gap, padY } = grid
  const rows = rowsOf(count, grid)
  return 2 * padY + rows * tile + (rows - 1) * gap
}

/** The slot under a point, or the one nearest to it. */
export function slotAt(x: number, y: number, count: number, grid: GridSpec): number {
  if (count <= 0) return 0
  const { columns, tile, gap, padX, padY } = grid
  const place = (along: number, most: number) =>
    Math.min(Math.max(Math.floor((along + gap / 2) / (tile + gap)), 0), most - 1)
  return Math.min(count - 1, place(y - padY, rowsOf(count, grid)) * columns + place(x - padX, columns))
}

export function moveItem<T>(list: readonly T[], from: number, to: number): T[] {
  const moved = [...list]
  const isIn = (index: number) => index >= 0 && index < list.length
  if (isIn(from) && isIn(to)) moved.splice(to, 0, ...moved.splice(from, 1))
  return moved
}

/** The first of equal names keeps it, the others get a number: a, a#1, a#2. */
export function uniqueKeys(names: readonly string[]): string[] {
  const seen = new Map<string, number>()
  return names.map(name => {
    const times = seen.get(name) ?? 0
    seen.set(name, times + 1)
    return times ? `${name}#${times}` : name
  })
}

const EDGE = 56
const SPEED = 8

/** How far the grid scrolls in one frame for a tile held near its upper or lower edge. */
export function scrollStep(centre: number, view: number): number {
  const edge = Math.min(EDGE, view / 3)
  const deep = (depth: number) => Math.ceil((depth / edge) * SPEED)
  if (centre < edge) return -deep(edge - centre)
  return centre > view - edge ? deep(centre - (view - edge)) : 0
}
