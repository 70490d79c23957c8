/*
 * Checks what a note or a sheet turns into on its way to a chat or a file: the lines of the
 * message and of the Markdown, the cutting of long texts, and the table of a sheet.
 */
import { expect, it } from 'vitest'
import { splitText } from '@/lib/text/split-text'
import type { Blocks, NoteBlock } from '../note/blocks'
import { addr } from '../sheet/cells'
import { noteAsMarkdown, noteAsMessage } from '../to-chat'
import { postOf } from './posts'

/**
 * The position serves as the id, so ids are unique within one list only.
 */
const notes = (...lines: [type: NoteBlock['type'], text: string, done?: boolean][]): Blocks =>
  lines.map(([type, text, done], at) => ({ id: String(at), type, text, done }))

it('a note becomes a message and a file', () => {
  const blocks = notes(
    ['title', 'A **big**\n\nday'],
    ['number', 'one '],
    ['number', '_two _'],
    ['image', ''],
    ['number', 'three'],
    ['check', 'milk', true],
    ['check', 'bread'],
    ['text', '  '],
    ['bullet', '[a](b.c)'],
  )
  // The title is bold as a whole, so its own bold marks are gone. The picture leaves no line but
  // ends the numbering, so `three` is 1 again, and the blank text is dropped.
  expect(noteAsMessage(blocks).split('\n')).toEqual([
    ...['**A big**', '', '**day**', '1. one', '2. __two__ ', '1. three', '☑ milk', '☐ bread', '• [a](b.c)'],
  ])
  // The first three lines belong to the title and are skipped. Unlike the message, the file keeps
  // the spaces and the blank text.
  expect(noteAsMarkdown(blocks).split('\n').slice(3)).toEqual([
    ...['1. one ', '2. _two _', '', '1. three', '- [x] milk', '- [ ] bread', '  ', '- [a](b.c)'],
  ])
})

it('each plain line of a note’s file stays a line of its own, with no more empty ones than it takes', () => {
  const blocks = notes(
    ['title', 'Trip'],
    ['text', 'one'],
    ['text', 'two'],
    ['text', ''],
    ['text', 'three'],
    ['bullet', 'tent'],
    ['text', 'four'],
    ['image', ''],
    ['text', 'five\nsix'],
  )
  expect(noteAsMarkdown(blocks)).toBe('# Trip\none\n\ntwo\n\nthree\n- tent\n\nfour\n\nfive\n\nsix')
})

it.each([
  ['x'.repeat(9000), [4000, 4000, 1000]],
  [Array(3).fill('y'.repeat(2500)).join('\n'), [2500, 2500, 2500]],
  ['z'.repeat(4000), [4000]],
  [`${'a'.repeat(3999)}😀b`, [3999, 3]],
  [`${'a'.repeat(3996)}👨‍👩‍👧b`, [3996, 9]],
  ['\n\na\n\nb\n', [5]],
  [' \n ', []],
])('%#: long texts go in parts', (text, lengths) => {
  const parts = splitText(text, 4000)
  // Lengths are in UTF-16 units. The emoji after 3999 letters takes 2 and would end at 4001, so it
  // moves whole to the next part: 2 and 1 make 3. The family takes 8, which with the `b` makes 9.
  expect(parts.map(part => part.length)).toEqual(lengths)
  expect(parts.join('').replaceAll('\n', '')).toBe(lengths.length ? text.replaceAll('\n', '') : '')
})

it('a sheet shows its first 25 rows and 6 columns, and says how many are missing', () => {
  const cells: Record<string, string> = {}
  // The bar in each value shows that a cell can't break the table.
  for (let row = 0; row < 30; row++) for (let col = 0; col < 8; col++) cells[addr(col, row)] = `${row}|${col}`
  Object.assign(cells, { B1: '8 701 555 01 02', C1: '1250' })
  const pages = [
    { name: 'a', cells: { A1: '=1.5*2' } },
    { name: 'b', cells },
  ]
  const words = { title: ' Prices ', page: 7, locale: 'en-GB', more: (n: number) => `${n} more` }
  // Page 7 doesn't exist, so the last one, `b`, is shown.
  const post = postOf({ kind: 'sheet', pages }, words)!
  const lines = post.texts[0]!.split('\n')
  expect(lines.slice(0, 4)).toEqual([
    ...['**Prices**', '', '| 0¦0 | 8 701 555 01 02 | 1,250 | 0¦3 | 0¦4 | 0¦5 |', '|---|---|---|---|---|---|'],
  ])
  // Title, empty line, head, rule, 24 more rows, empty line and the count make 30; 30 rows less 25
  // leaves 5.
  expect([lines.length, ...lines.slice(-2)]).toEqual([30, '', '5 more'])
  expect(post.file!.name).toBe('Prices.xlsx')
  const empty = postOf({ kind: 'sheet', pages: [{ name: 'a', cells: {} }] }, { ...words, title: '' })!
  expect([empty.texts, empty.file!.name]).toEqual([[], 'table.xlsx'])
})
