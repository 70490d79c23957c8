/** In parts of a picture. */
export type Point = readonly [x: number, y: number]

/** The line without the points that it passes by less than `hidden` pixels, on a picture of that size. */
export function thinned(
  points: readonly Point[],
  hidden: number,
  { width, height }: { width: number; height: number },
): readonly Point[] {
  const keep = new Set([0, points.length - 1])
  const open: [from: number, to: number][] = [[0, points.length - 1]]
  for (let part = open.pop(); part; part = open.pop()) {
    const [from, to] = part
    const [start, end] = [points[from]!, points[to]!]
    const [right, down] = [(end[0] - start[0]) * width, (end[1] - start[1]) * height]
    const length = right * right + down * down
    let furthest = hidden
    let at = -1
    for (let i = from + 1; i < to; i++) {
      const [x, y] = [(points[i]![0] - start[0]) * width, (points[i]![1] - start[1]) * height]
      const along = length ? Math.min(1, Math.max(0, (x * right + y * down) / length)) : 0
      const away = Math.hypot(x - along * right, y - along * down)
      if (away > furthest) [furthest, at] = [away, i]
    }
    if (at < 0) continue
    keep.add(at)
    open.push([from, at], [at, to])
  }
  return points.filter((_, i) => keep.has(i))
}
