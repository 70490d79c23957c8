import { searchForm } from './search-form'

export type Range = Readonly<{ start: number; end: number }>

/** Where the searched words stand in a text, in any letter case. */
export function findRanges(text: string, search = ''): readonly Range[] {
  const wanted = searchForm(search.trim())
  const searched = wanted && searchForm(text)
  // A letter written in two signs is read as one, and no place after it would be right.
  if (!wanted || searched.length !== text.length) return []
  const ranges: Range[] = []
  for (let at = searched.indexOf(wanted); at >= 0; at = searched.indexOf(wanted, at + wanted.length)) {
    ranges.push({ start: at, end: at + wanted.length })
  }
  return ranges
}

function firstAfter(ranges: readonly Range[], at: number): number {
  let low = 0
  let high = ranges.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (ranges[middle]!.end <= at) low = middle + 1
    else high = middle
  }
  return low
}

/** The run cut where ranges begin and end; it stands at `at` of the text they were found in. */
export function cutRun(
  run: string,
  at: number,
  ranges: readonly Range[],
): { text: string; found: boolean }[] {
  const pieces: { text: string; found: boolean }[] = []
  let done = 0
  const take = (to: number, found: boolean) => {
    if (to > done) pieces.push({ text: run.slice(done, to), found })
    done = Math.max(done, to)
  }
  for (let next = firstAfter(ranges, at); next < ranges.length; next++) {
    const { start, end } = ranges[next]!
    if (start >= at + run.length) break
    take(start - at, false)
    take(Math.min(end - at, run.length), true)
  }
  take(run.length, false)
  return pieces
}
