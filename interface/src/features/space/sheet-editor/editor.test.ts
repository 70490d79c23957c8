// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createStore } from '@/lib/store'
import { createEditor, type SheetEditing } from './editor'
import { A1, type SheetNow } from './open-sheet'

const B2 = { col: 1, row: 1 }

let editor: SheetEditing
let field: HTMLInputElement
let stop: () => void

beforeEach(() => {
  const page = { name: 'a', cells: { B2: 'old' } }
  const content = createStore<SheetNow>({ title: '', pages: [page], at: 0, cell: A1, draft: null })
  // The store's own set serves as the change, so an edit is in the content at once and nothing is
  // saved anywhere.
  editor = createEditor({ content, change: content.set })
  field = document.body.appendChild(document.createElement('input'))
  const grid = document.body.appendChild(document.createElement('div'))
  grid.tabIndex = 0
  Object.assign(editor.views, { field, grid })
  // Does what the field on the screen has to do: after each change of the store it shows the text
  // that the editor gives for it.
  const show = () => {
    const text = editor.fieldText(content.get())
    if (field.value !== text) field.value = text
  }
  stop = content.subscribe(show)
})
// The listener writes to whatever `field` now holds, so without the stop an old store could write
// into the field of the next test.
afterEach(() => {
  stop()
  document.body.replaceChildren()
})

/**
 * The field gets its text and caret before the editor hears of the typing, because a pressed
 * cell's name goes in at the caret.
 */
function type(text: string, caret = text.length) {
  field.focus()
  field.value = text
  field.setSelectionRange(caret, caret)
  editor.type(text)
}
const cells = () => editor.content.get().pages[0]!.cells

// Here the formula still waits for an operand at the caret. With the caret at 8, between the comma
// and the bracket, '=SUM(A3,)' becomes '=SUM(A3,B2)'.
it.each([
  ['=', '=B2'],
  ['=SUM(', '=SUM(B2'],
  ['=A3*2 + ', '=A3*2 + B2'],
  ['=SUM(A3,)', '=SUM(A3,B2)', 8],
])('%s takes the name of a pressed cell', (typed, text, caret?: number) => {
  type(typed, caret)
  editor.tap(B2, false)
  expect(field.value).toBe(text)
  editor.confirm(0, 1)
  expect(cells()).toEqual({ A1: text, B2: 'old' })
})

// Nothing is awaited at the end of these texts, so the press puts the text into A1 and moves on to
// B2, whose 'old' the field then shows.
it.each(['=A3*2', '=A3+C1', '=SUM(A3:A4)', '12'])('%s is finished when another cell is pressed', typed => {
  type(typed)
  editor.tap(B2, false)
  expect(cells()).toEqual({ A1: typed, B2: 'old' })
  expect(field.value).toBe('old')
})

// Neither change may end the typing: with the draft committed, the press would only move to B2 and
// the field would show 'old'.
it('a formula goes on after a column was made wider or its cell bold', () => {
  type('=SUM(')
  editor.setWidth(0, 200)
  editor.bold()
  editor.tap(B2, false)
  expect(field.value).toBe('=SUM(B2')
})

it('whatever moves or empties cells leaves the field with the text of the current one', () => {
  type('1')
  // The '1' is committed to A1 and then pushed down to A2, while the current cell stays A1, which
  // is now empty.
  editor.insert('row', 0)
  expect([cells(), field.value]).toEqual([{ A2: '1', B3: 'old' }, ''])
  type('2')
  editor.remove('row', 0)
  expect([cells(), field.value]).toEqual([{ A1: '1', B2: 'old' }, '1'])
  type('3')
  editor.paste('x\ty')
  expect([cells(), field.value]).toEqual([{ A1: 'x', B1: 'y', B2: 'old' }, 'x'])
  // The paste has left A1:B1 marked, so both cells are emptied and not just the current one.
  editor.clear()
  // Goes one column and one row on from A1, so the field ends with the text of B2.
  editor.confirm(1, 1)
  expect([cells(), field.value]).toEqual([{ B2: 'old' }, 'old'])
})

it('counts by the new day after midnight', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 1, 23, 59), toFake: ['Date'] })
  type('=TODAY()')
  editor.confirm(0, 1)
  const before = editor.valueAt(0, 0) as number
  // Nothing in the sheet changes between the two readings, so the new value can come from the
  // clock alone.
  vi.setSystemTime(new Date(2026, 2, 2, 0, 1))
  expect(editor.valueAt(0, 0)).toBe(before + 1)
  vi.useRealTimers()
})
