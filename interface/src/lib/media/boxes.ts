/** A piece of an MP4 or QuickTime file, which is made of them: it lies at `at`, and what it holds from `start` on. */
export type Box = { type: string; at: number; start: number; end: number }

/** Null where none fits before `end`, which may lie beyond what is in view. */
export function boxAt(view: DataView, at: number, end: number): Box | null {
  if (end - at < 8) return null
  const type = String.fromCharCode(...[4, 5, 6, 7].map(n => view.getUint8(at + n)))
  let size = view.getUint32(at)
  let header = 8
  if (size === 1) {
    if (end - at < 16) return null
    size = Number(view.getBigUint64(at + 8))
    header = 16
  } else if (size === 0) size = end - at
  return size < header ? null : { type, at, start: at + header, end: Math.min(end, at + size) }
}

/** As far as they fit. */
export function soundBoxesIn(view: DataView, start: number, end: number): Box[] {
  const boxes: Box[] = []
  for (let at = start; ; at = boxes.at(-1)!.end) {
    const box = boxAt(view, at, end)
    if (!box) return boxes
    boxes.push(box)
  }
}

/** Null where they don't fit. */
export function boxesIn(view: DataView, start: number, end: number): Box[] | null {
  const boxes = soundBoxesIn(view, start, end)
  return end - (boxes.at(-1)?.end ?? start) < 8 ? boxes : null
}
