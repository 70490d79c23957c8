import { png } from './png.mjs'

const SIDE = 256
/** Of a point of a digit. */
const DOT = 7

/** Each digit is five rows of three points, written as bits. */
const ROWS = ['75557', '26227', '71747', '71717', '55711', '74717', '74757', '71111', '75757', '75717']

/**
 * Whether a number that stands there has a point of a digit on it.
 * @param {string} number
 * @param {number} x
 * @param {number} y
 */
function isInk(number, x, y) {
  const [column, row] = [Math.floor(x / DOT), Math.floor(y / DOT)]
  const digit = ROWS[Number(number[Math.floor(column / 4)])]
  return column >= 0 && column % 4 < 3 && Boolean((Number(digit?.[row]) >> (2 - (column % 4))) & 1)
}

const GROUND = [236, 239, 230]
const STREET = [255, 255, 255]
const WATER = [178, 212, 236]
const INK = [110, 122, 134]

/**
 * A part of a made-up map, with its column and row on it: whoever sees it knows what was asked for.
 * @param {string} name as `16/46100/23900.png`
 * @returns {Buffer | null} null: there is no such part
 */
export function drawTile(name) {
  const [, zoom, column, row] = /^(\d{1,2})\/(\d{1,7})\/(\d{1,7})\.png$/.exec(name) ?? []
  if (!zoom || !column || !row) return null
  const count = 2 ** Number(zoom)
  if (Number(zoom) > 20 || Number(column) >= count || Number(row) >= count) return null
  const hasWater = (Number(column) + 2 * Number(row)) % 5 === 0
  return png(SIDE, SIDE, (x, y) => {
    if (isInk(column, x - 44, y - 60) || isInk(row, x - 44, y - 140)) return INK
    // Streets go on in the next part.
    if (x < 10 || x >= SIDE - 10 || y < 10 || y >= SIDE - 10 || Math.abs(y - 116) < 5) return STREET
    return hasWater && y > 190 ? WATER : GROUND
  })
}

export const TILE_HEADERS = { 'Content-Type': 'image/png', 'Cache-Control': 'max-age=86400' }
