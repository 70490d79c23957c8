export const SIDE = 124
const MARGIN = 12
const ABOVE = 64
const BELOW = 96
/** Where it first shows, as a share of its way from top to bottom. */
const FIRST = 0.35

type Room = { width: number; height: number; bottom: number }

const lowest = ({ height, bottom }: Room) => Math.max(ABOVE, height - SIDE - bottom - BELOW)

/** A side and a height: what stays true when the window changes. */
type Rest = { side: 'left' | 'right'; y: number }

/** Where a tile that is let go there comes to rest. */
export const restAt = ({ x, y }: { x: number; y: number }, { width }: Room): Rest => ({
  side: x + SIDE / 2 < width / 2 ? 'left' : 'right',
  y,
})

/** Its corner in the window as it is now. */
export function inside(rest: Rest | undefined, room: Room) {
  const end = lowest(room)
  const y = rest ? Math.min(end, Math.max(ABOVE, rest.y)) : Math.round(ABOVE + FIRST * (end - ABOVE))
  return { x: rest?.side === 'left' ? MARGIN : room.width - SIDE - MARGIN, y }
}
