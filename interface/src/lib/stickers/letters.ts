// How letters stand on a sticker, for the editor and for the sticker tools that draw it anew.

/** A line's height, as a part of the letters'. */
export const LETTER_LINE = 1.18

const AROUND = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
  [0.7, 0.7],
  [-0.7, 0.7],
  [0.7, -0.7],
  [-0.7, -0.7],
] as const

/** How far right and down the copies lie that are the letters' rim. */
export function letterRim(height: number) {
  const width = Math.max(1, 0.065 * height)
  return AROUND.map(([right, down]) => [right * width, down * width] as const)
}
