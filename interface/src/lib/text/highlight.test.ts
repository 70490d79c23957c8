/*
 * Checks the search and the cutting together by showing found pieces between < and >.
 */
import { expect, it } from 'vitest'
import { cutRun, findRanges } from './highlight'

const shown = (runs: string[], search: string) => {
  const ranges = findRanges(runs.join(''), search)
  // Ranges count from the start of the joined text, so each run needs its own offset: `word` at 7
  // to 11 spans the runs that begin at 0, 9 and 10.
  let at = 0
  return runs.map(run => {
    const pieces = cutRun(run, at, ranges)
    at += run.length
    return pieces.map(({ text, found }) => (found ? `<${text}>` : text)).join('')
  })
}

it.each([
  [['Anna and anna'], ' ANNA ', ['<Anna> and <anna>']],
  [['aaaa', 'a'], 'aa', ['<aa><aa>', 'a']],
  [['half a wo', 'r', 'd here'], 'word', ['half a <wo>', '<r>', '<d> here']],
  [['İ word'], 'i w', ['<İ w>ord']],
  [['e\u0301 word'], 'word', ['e\u0301 word']],
  [['word'], ' ', ['word']],
])('%j searched for %j', (runs, search, marked) => expect(shown(runs, search)).toEqual(marked))
