type Stage<Row> = { rows: readonly Row[]; shift: boolean }

/**
 * The list knows sizes by position, and keeps the view only for a change at one known end. So each change comes in
 * two stages, parted at the first visible row that survives it: all above, held from below (`shift`), then the rest.
 * Null: no row survives. Both lists are oldest first.
 */
export function nextStage<Row>(
  shown: readonly Row[],
  wanted: readonly Row[],
  keyOf: (row: Row) => string,
  firstVisible: number,
): Stage<Row> | null {
  const places = new Map(wanted.map((row, place) => [keyOf(row), place]))
  const survives = (row: Row) => places.has(keyOf(row))
  const below = shown.findIndex((row, index) => index >= firstVisible && survives(row))
  const anchor = below < 0 ? shown.slice(0, firstVisible).findLastIndex(survives) : below
  const survivor = shown[anchor]
  if (survivor === undefined) return null

  const place = places.get(keyOf(survivor))!
  const sameAbove =
    place === anchor && shown.every((row, index) => index >= anchor || places.get(keyOf(row)) === index)
  if (sameAbove) return { rows: wanted, shift: false }
  // A row that has moved up must not stand in the list twice.
  const stays = (row: Row) => !((places.get(keyOf(row)) ?? place) < place)
  return { rows: [...wanted.slice(0, place), ...shown.slice(anchor).filter(stays)], shift: true }
}

/**
 * Others may come in between the rows in view, as by an import: then those stay that are still together and fill the
 * most of it. Null: all are. `tops` tells where each stands, `keys` are the rows to come.
 */
export function largestRest(
  tops: ReadonlyMap<string, number>,
  keys: readonly string[],
  from: number,
  to: number,
): readonly string[] | null {
  const places = new Map(keys.map((key, place) => [key, place]))
  const left = [...tops].filter(([key]) => places.has(key)).sort(([, a], [, b]) => a - b)
  const parts: { top: number; keys: string[] }[] = []
  let next = -1
  for (const [key, top] of left) {
    const place = places.get(key)!
    if (place === next) parts.at(-1)!.keys.push(key)
    else parts.push({ top: Math.max(top, from), keys: [key] })
    next = place + 1
  }
  if (parts.length < 2) return null
  const heights = parts.map(({ top }, index) => (parts[index + 1]?.top ?? to) - top)
  return parts[heights.indexOf(Math.max(...heights))]!.keys
}
