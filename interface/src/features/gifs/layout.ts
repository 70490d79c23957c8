// Where GIFs of different shapes stand in a grid.

type Shape = { width: number; height: number }
export type Box = { left: number; top: number; width: number; height: number }
type Laid = { boxes: Box[]; height: number }

/** Around each picture. */
const MARGIN = 2
const ROW = 96

export const columnsIn = (room: number) => (room > 640 ? 4 : room > 420 ? 3 : 2)

/** Columns of one width: each GIF goes to the lowest one. */
export function layColumns(gifs: readonly Shape[], room: number, count: number): Laid {
  const lowest = Array<number>(count).fill(0)
  const column = room / count
  const boxes = gifs.map(({ width, height }) => {
    const n = lowest.indexOf(Math.min(...lowest))
    const top = lowest[n]!
    const wide = column - 2 * MARGIN
    const high = (wide * height) / width
    lowest[n] = top + high + 2 * MARGIN
    return { left: n * column + MARGIN, top: top + MARGIN, width: wide, height: high }
  })
  return { boxes, height: Math.max(0, ...lowest) }
}

/** Rows that fill the width, the last one but for what is missing in it. */
export function layRows(gifs: readonly Shape[], room: number): Laid {
  const boxes: Box[] = []
  let top = 0
  let row: number[] = []
  function close(height: number) {
    let left = 0
    for (const aspect of row) {
      boxes.push({ left: left + MARGIN, top: top + MARGIN, width: height * aspect, height })
      left += height * aspect + 2 * MARGIN
    }
    top += height + 2 * MARGIN
    row = []
  }
  for (const { width, height } of gifs) {
    row.push(width / height)
    const aspects = row.reduce((sum, aspect) => sum + aspect, 0)
    const margins = 2 * MARGIN * row.length
    if (aspects * ROW + margins >= room) close((room - margins) / aspects)
  }
  if (row.length) close(ROW)
  return { boxes, height: top }
}
