/*
 * Checks faultsOf, which reports errors in a translated table, and worthALook, which reports what
 * merely deserves a second reading. Each case lays its own texts over a sound Kazakh table by
 * rowsOf and compares it with the same sources, so what is reported comes from that change alone.
 * Lists are compared in full, so an extra message fails a test as much as a missing one.
 */
import { expect, test } from 'vitest'
import { faultsOf, worthALook } from './faults.mjs'

const russian = new Map([
  ['chat.membersMany', '{count} участников'],
  ['chat.online', 'в сети'],
  ['chat.wait', 'Можно через сутки, после кнопки «Отправить»'],
  ['chat.send', 'Отправить'],
  ['common.size', '{n} КБ'],
])
/**
 * None of these texts holds {count} or {n}, so the placeholders that the tests expect must come
 * from the Russian ones.
 */
const english = new Map([...russian.keys()].map(name => [name, `English of ${name}`]))
const kazakh = {
  'chat.membersMany': '{count} қатысушы',
  'chat.online': 'желіде',
  'chat.wait': 'Бір тәуліктен кейін, «Жіберу» батырмасынан соң',
  'chat.send': 'Жіберу',
  'common.size': '{n} КБ',
}
const sources = {
  language: 'kk',
  russian,
  english,
  given: [
    { name: 'common.size', is: 'whole', text: '{n} КБ' },
    { name: 'chat.wait', is: 'part', text: 'Бір тәулік' },
  ],
}
/**
 * A text laid over an existing name keeps that name's place, so the order of rows stays that of
 * the base table.
 */
const rowsOf = (texts: Record<string, string>) =>
  Object.entries({ ...kazakh, ...texts }).map(([name, text]) => ({ name, text }))

test('a sound table has no faults', () => {
  expect(faultsOf(rowsOf({}), sources)).toEqual([])
  expect(worthALook(rowsOf({}), sources)).toEqual([])
})

test('all faults are named at once', () => {
  // Messages are grouped by kind and not by row: common.size stands last in the table and is told
  // first.
  const rows = rowsOf({ 'common.size': '{n} кБ', 'chat.membersMany': 'қатысушы', 'chat.online': 'желiде' })
  expect(faultsOf(rows, sources)).toEqual([
    'given text changed: common.size is "{n} КБ"',
    'placeholders "" instead of "{count}": chat.membersMany',
    'Latin and Cyrillic letters in "желiде": chat.online',
  ])
})

// Without a fault the text must pass: a Latin "ID" joined to a Cyrillic ending by a hyphen is no
// mixed word. A placeholder given twice is a fault, too.
test.each([
  ['Velmo ID-іңіз {count}', undefined],
  ['{count} {count}', 'placeholders'],
  ['{count}\u00a0қатысушы', 'non-breaking space'],
  ['{count} "қатысушы"', 'the mark "'],
  ['{count} қатысушы...', 'three points'],
])('%s', (text, fault) => {
  const faults = faultsOf(rowsOf({ 'chat.membersMany': text }), sources)
  if (fault) expect(faults).toEqual([expect.stringContaining(fault)])
  else expect(faults).toEqual([])
})

test('forgotten texts, other numbers and unknown labels show', () => {
  expect(faultsOf(rowsOf({ 'chat.online': 'в сети' }), sources)).toEqual([
    '1 texts are still Russian or English: chat.online',
  ])
  // The Russian text says a day in words, so 24 has no counterpart, and no text of the table is
  // «Салу», while «Жіберу» is that of chat.send.
  expect(worthALook(rowsOf({ 'chat.wait': 'Бір тәулік, 24 сағат, «Салу»' }), sources)).toEqual([
    'numbers "24" instead of "": chat.wait',
    'nothing is called "Салу": chat.wait',
  ])
})
