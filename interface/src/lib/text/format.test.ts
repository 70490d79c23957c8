/*
 * Checks the text edits behind formatting, links and tables, together with the selection each
 * leaves behind. Cases are written as one string with the selection between ‹ and ›; `read` turns
 * that into text and offsets, and `write` puts the signs back into the result. Comparing strings
 * thus checks both at once.
 */
import { describe, expect, it } from 'vitest'
import { applyFormat, type EditResult, type FormatKind, formatForKey, insertTable } from './format'

/** A text whose selection stands between ‹ and ›. */
const read = (text: string) => {
  const start = text.indexOf('‹')
  // The index of › still counts the ‹ before it, hence the `- 1`: in `a ‹b› c` they stand at 2 and
  // 4, which gives the selection 2 to 3.
  return { text: text.replace(/[‹›]/g, ''), selection: { start, end: text.indexOf('›') - 1 } }
}
const write = ({ text, selection: { start, end } }: EditResult) =>
  `${text.slice(0, start)}‹${text.slice(start, end)}›${text.slice(end)}`

const format = (marked: string, kind: FormatKind) => {
  const { text, selection } = read(marked)
  return write(applyFormat(text, selection, kind))
}

describe('formatting a selection', () => {
  it.each<[FormatKind, string, string]>([
    ['bold', 'a ‹›b', 'a **‹›**b'],
    ['bold', 'a ‹word› b', 'a **‹word›** b'],
    ['spoiler', '‹||word||›', '‹word›'],
    ['bold', '‹one\n\n  two ›', '**‹one**\n\n  **two›** '],
    ['bold', '‹ \n ›', '‹ \n ›'],
    ['mono', 'a ‹b› c', 'a `‹b›` c'],
    ['mono', 'x ‹a\nb› y', 'x \n```\n‹a\nb›\n```\n y'],
    ['mono', '‹a\nb›', '```\n‹a\nb›\n```'],
    ['link', 'an ‹example ›.', 'an [example](‹›) .'],
    ['link', '‹ https://x.example/y›', ' [‹›](https://x.example/y)'],
    ['link', 'a‹›', 'a[](‹›)'],
  ])('%s on %j', (kind, before, after) => expect(format(before, kind)).toBe(after))

  it.each<FormatKind>(['bold', 'italic', 'underline', 'strike', 'mono', 'spoiler'])(
    '%s twice changes nothing',
    kind => {
      // The first pass leaves the outermost marks outside the selection, so the second has to take
      // them in again before it can strip line by line. Several lines are left out for `mono`,
      // which fences them as a block instead of marking each line.
      const texts = ['a ‹word› b', '‹слово›', ...(kind === 'mono' ? [] : ['x\n‹one\n  two\n\nthree›\n'])]
      for (const text of texts) expect(format(format(text, kind), kind)).toBe(text)
    },
  )

  it('takes a selection made backwards or beyond the end', () => {
    expect(applyFormat('word', { start: 9, end: -1 }, 'bold')).toEqual(
      applyFormat('word', { start: 0, end: 4 }, 'bold'),
    )
  })
})

it('puts a table on lines of its own, its first title selected', () => {
  const insert = (marked: string) => {
    const { text, selection } = read(marked)
    return write(insertTable(text, selection, ['One', 'Two']))
  }
  // The selected `x` is replaced, and line breaks are added only where the neighbouring text lacks
  // them, as the next case shows.
  expect(insert('a‹x›b')).toBe('a\n| ‹One› | Two |\n|---|---|\n|  |  |\nb')
  expect(insert('a\n‹›')).toBe('a\n| ‹One› | Two |\n|---|---|\n|  |  |')
})

it('knows the keys by their place', () => {
  expect(['KeyB', 'KeyI', 'KeyU', 'KeyK', 'KeyX'].map(code => formatForKey(code, false))).toEqual([
    'bold',
    'italic',
    'underline',
    'link',
    null,
  ])
  expect(['KeyX', 'KeyM', 'KeyP', 'KeyB'].map(code => formatForKey(code, true))).toEqual([
    'strike',
    'mono',
    'spoiler',
    null,
  ])
})
