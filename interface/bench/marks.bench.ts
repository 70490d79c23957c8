import { performance } from 'node:perf_hooks'
import { spansOf } from '@/features/space/note/marks'

const SIZE = 100_000

/** The best of a few runs, each with a text that no cache knows. */
function time(piece: string): number {
  const text = piece.repeat(Math.ceil(SIZE / piece.length)).slice(0, SIZE)
  const runs = Array.from({ length: 5 }, (_, run) => {
    const start = performance.now()
    spansOf(`${run} ${text}`)
    return performance.now() - start
  })
  return Math.min(...runs)
}

export default async function measure() {
  const pieces = ['[', '_a ', '(_a', '**a ', '[a](b', 'A _line_ with **marks** and a [link](a.b). ']
  return pieces.map(piece => ({
    name: `marks of 100,000 characters of "${piece}"`,
    value: time(piece),
    unit: 'ms',
  }))
}
