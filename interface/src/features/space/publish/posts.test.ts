import { expect, it } from 'vitest'
import type { Blocks, NoteBlock } from '../note/blocks'
import { noteAsMarkdown, noteAsMessage } from '../to-chat'
import { splitPost } from './posts'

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
  expect(noteAsMessage(blocks).split('\n')).toEqual([
    ...['**A big**', '', '**day**', '1. one', '2. __two__ ', '1. three', '☑ milk', '☐ bread', '• [a](b.c)'],
  ])
  expect(noteAsMarkdown(blocks).split('\n').slice(3)).toEqual([
    ...['1. one ', '2. _two _', '', '1. three', '- [x] milk', '- [ ] bread', '  ', '- [a](b.c)'],
  ])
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
  const parts = splitPost(text)
  expect(parts.map(part => part.length)).toEqual(lengths)
  expect(parts.join('').replaceAll('\n', '')).toBe(lengths.length ? text.replaceAll('\n', '') : '')
})
