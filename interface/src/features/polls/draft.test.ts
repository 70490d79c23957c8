import { expect, it } from 'vitest'
import {
  blank,
  draftOf,
  markRight,
  optionsLeft,
  removeOption,
  setQuiz,
  type Writing,
  writeOption,
} from './draft'

const quiz = (...options: string[]): Writing => ({ ...blank, question: ' Q ', quiz: true, options })
const after = (writing: Writing, change: Partial<Writing>): Writing => ({ ...writing, ...change })

it('counts the right answer among the options that are filled', () => {
  const writing = quiz('A', ' ', ' B ', '')
  expect(draftOf(writing)).toBeNull()
  expect(markRight(writing, 1).right).toBeNull()
  const marked = after(writing, markRight(writing, 2))
  expect(draftOf(marked)).toMatchObject({ question: 'Q', options: ['A', 'B'], correct: 1 })
  expect(draftOf(after(marked, writeOption(marked, 2, '')))).toBeNull()
  expect(draftOf(after(marked, { question: '  ' }))).toBeNull()
})

it.each([
  ['a later one', 2, 0, ['B', 'C', ''], 1],
  ['the same', 0, 0, ['B', 'C', ''], null],
  ['an earlier one', 0, 2, ['A', 'B', ''], 0],
])('keeps the mark where it belongs when an option goes: %s', (_, right, gone, options, then) => {
  expect(removeOption({ ...quiz('A', 'B', 'C', ''), right }, gone)).toEqual({ options, right: then })
})

it('opens a field after the last one, up to ten', () => {
  let writing = blank
  for (let field = 0; field < 10; field++) writing = after(writing, writeOption(writing, field, `${field}`))
  expect([writing.options.length, optionsLeft(writing)]).toEqual([10, 0])
  expect(removeOption(writing, 0).options).toHaveLength(10)
  expect(removeOption(quiz('A', ''), 0).options).toEqual(['', ''])
})

it('lets a quiz have one answer only', () => {
  const several = { ...quiz('A', 'B', ''), quiz: false, multiple: true }
  const asQuiz = after(several, setQuiz(several, true))
  expect(after(asQuiz, setQuiz({ ...asQuiz, right: 1 }, false))).toMatchObject({
    multiple: false,
    right: null,
  })
})
