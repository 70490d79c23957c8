/*
 * Checks how an exported chat becomes rows to store, with small chats built in memory. Partial
 * messages pass through `message` and `chatOf`, which fill in the defaults, and the chat then goes
 * to the planning functions. The expected keys and bodies are exact, because a later import finds
 * stored messages again by key. Nothing is shared between tests but constants.
 */
import { expect, test } from 'vitest'
import { authorsOf, guessMe, type ImportStubTexts, keysOf, planRows, stepsOf, summaryOf } from './plan'
import type { ImportedChat, ImportedMessage, ImportRow } from './records'

const russian: ImportStubTexts = {
  photo: 'фото',
  voice: 'голосовое',
  audio: 'аудио',
  video: 'видео',
  round: 'видеосообщение',
  gif: 'GIF',
  sticker: 'наклейка',
  file: 'файл',
  poll: 'опрос',
  location: 'место',
  contact: 'контакт',
  media: 'вложение',
  forwarded: 'Переслано от {name}',
}

const AT = Date.UTC(2020, 0, 12, 22, 5)

const message = (fields: Partial<ImportedMessage>): ImportedMessage => ({
  at: AT,
  author: 'Anna',
  kind: 'text',
  text: '',
  ...fields,
})

const chatOf = (...messages: Partial<ImportedMessage>[]): ImportedChat => ({
  source: 'telegram',
  title: 'Anna',
  chatId: '123',
  messages: messages.map(message),
})

/**
 * Undefined when the planner drops the message, so a test can tell a dropped row from a row with
 * an empty body.
 */
const bodyOf = (fields: Partial<ImportedMessage>) => planRows(chatOf(fields), null, russian)[0]?.body

test('A message keeps its key, whatever stands around it', () => {
  const again = { text: 'ok' }
  const keys = keysOf(chatOf({ sourceId: '45' }, again, again))
  // Written out in full on purpose: a change to the hash or to what goes into it fails here, where
  // comparing two fresh keys would still pass.
  expect(keys[0]).toBe('t:19ivvx7hbyt1bob6opx9jh')
  expect(new Set(keys).size).toBe(3)
  // With a `sourceId` only the chat's and the message's id count, so an edited text keeps its key.
  // The two equal messages without one are told apart by their number, 1 and 2, which a different
  // message before them doesn't shift.
  expect(keysOf(chatOf({ text: 'new' }, again, again, { sourceId: '45', text: 'edited' })).slice(1)).toEqual([
    keys[1],
    keys[2],
    keys[0],
  ])
  const [fromWhatsApp] = keysOf({ ...chatOf(again), source: 'whatsapp' })
  expect(fromWhatsApp).toBe(keys[1]!.replace('t:', 'w:'))
})

test('A row tells who said what, when, and in answer to whom', () => {
  const rows = planRows(
    chatOf(
      { sourceId: '1', kind: 'photo', file: 'photos/1.JPG', text: 'look' },
      { sourceId: '2', replyTo: '1', text: 'wow', author: 'Boris' },
      { sourceId: '3', replyTo: '99', text: 'lost' },
    ),
    'Boris',
    russian,
  )
  // Kind, file and text are left out here, yet the keys match those of the rows, as each message
  // has a `sourceId`.
  const [one, two, three] = keysOf(chatOf({ sourceId: '1' }, { sourceId: '2' }, { sourceId: '3' }))
  const at = '2020-01-12T22:05:00.000Z'
  // The strict comparison also refuses a `replyKey` or `photo` that is present but undefined.
  // Message 99 isn't in the chat, so the third row has no `replyKey`.
  expect(rows).toStrictEqual([
    { key: one, at, author: 'Anna', mine: false, body: 'look', photo: 'photos/1.JPG' },
    { key: two, at, author: 'Boris', mine: true, body: 'wow', replyKey: one },
    { key: three, at, author: 'Anna', mine: false, body: 'lost' },
  ])
})

// Seconds are rounded before they are split, so 59.6 gives 1:00 and not 0:60; 3725 is 62 minutes
// and 5 seconds, hence 1:02:05. The name with `$&` must come out unchanged, which a plain
// replacement string wouldn't do.
test.each<[Partial<ImportedMessage>, string]>([
  [{ kind: 'voice', duration: 12 }, '[голосовое 0:12]'],
  [{ kind: 'video', duration: 3725 }, '[видео 1:02:05]'],
  [{ kind: 'round', duration: 59.6 }, '[видеосообщение 1:00]'],
  [{ kind: 'sticker', emoji: '😀' }, '[наклейка 😀]'],
  [{ kind: 'sticker' }, '[наклейка]'],
  [{ kind: 'audio', duration: 95, fileName: 'music/song.mp3' }, '[аудио 1:35 song.mp3]'],
  [{ kind: 'file', fileName: 'report.pdf', text: 'read' }, '[файл report.pdf]\nread'],
  [{ kind: 'photo', file: null }, '[фото]'],
  [{ kind: 'photo', file: 'photos/constructor' }, '[фото]'],
  [{ kind: 'poll', text: 'Lunch?\n• Yes' }, '[опрос]\nLunch?\n• Yes'],
  [{ kind: 'voice', duration: 12, forwardedFrom: '$& {name}' }, 'Переслано от $& {name}\n[голосовое 0:12]'],
])('%j is stored as "%s"', (fields, body) => {
  expect(bodyOf(fields)).toBe(body)
})

test('A body holds nothing that a database refuses', () => {
  expect(bodyOf({ text: 'я'.repeat(9000) })).toBe('я'.repeat(8000))
  // The emoji takes two code units, at 7999 and 8000. A cut at 8000 would keep half of it, so the
  // body ends one unit earlier.
  expect(bodyOf({ text: `${'x'.repeat(7999)}😀` })).toBe('x'.repeat(7999))
  // Here the pair fills 7998 and 7999, so it fits whole and just the "!" goes.
  expect(bodyOf({ text: `${'x'.repeat(7998)}😀!` })).toBe(`${'x'.repeat(7998)}😀`)
  expect(bodyOf({ text: '\ud83dа\0б\ude00😀' })).toBe('\ufffdаб\ufffd😀')
  // `trim` doesn't take away a NUL, so this text looks filled until it has been made storable;
  // blankness has to be checked again after that.
  expect(bodyOf({ text: '\0 ' })).toBeUndefined()
  // Year 10000 is written with a leading "+" in ISO form.
  expect(bodyOf({ text: 'hi', at: Date.UTC(10_000, 0) })).toBeUndefined()
})

test('The person is known by the name as it was exported', () => {
  const author = 'Anna\0\ud83d'
  // `mine` compares the names as exported, before the author is made storable. Compared
  // afterwards, this person would no longer match.
  const [row] = planRows(chatOf({ text: 'hi', author }), author, russian)
  expect(row).toMatchObject({ author: 'Anna\ufffd', mine: true })
  expect(planRows(chatOf({ text: 'hi', author: '' }), '', russian)[0]!.mine).toBe(true)
})

test('Rows go in batches, photos one by one', () => {
  const row = { body: 'hi' } as ImportRow
  const photo = { ...row, photo: '1.jpg' }
  // The 50 left after the first full batch aren't topped up from behind the photos, since that
  // would change the order.
  const steps = stepsOf([...Array(250).fill(row), photo, photo, ...Array(200).fill(row)])
  expect(steps.map(step => (step.kind === 'text' ? step.rows.length : step.row.photo))).toEqual([
    200,
    50,
    '1.jpg',
    '1.jpg',
    200,
  ])
  expect(stepsOf([])).toEqual([])
})

test('A chat is summed up', () => {
  const chat = chatOf(
    { at: 5 },
    { at: 3, kind: 'photo', file: 'a.jpg' },
    { at: 9, kind: 'photo' },
    { at: 6, kind: 'photo', file: 'scan.tiff' },
    { at: 4, kind: 'gif' },
  )
  // A photo without a file and one of a type that can't be uploaded both count as missing. Times
  // are the least and the greatest, not those at the ends of the list.
  expect(summaryOf(chat)).toEqual({ count: 5, from: 3, to: 9, photos: 1, photosMissing: 2, otherMedia: 1 })
  expect(summaryOf(chatOf())).toMatchObject({ count: 0, from: null, to: null })
})

test('Authors are counted, whatever their names', () => {
  // Names that every plain object already has would spoil counts kept in one.
  const names = ['constructor', 'Boris', 'Anna', '__proto__', '__proto__', '']
  expect(authorsOf(chatOf(...names.map(author => ({ author }))))).toEqual(
    ['__proto__', '', 'Anna', 'Boris', 'constructor'].map((name, n) => ({ name, count: n ? 1 : 2 })),
  )
})

// An empty author isn't a person, so the second case still has two. The title has to match to the
// letter.
test.each([
  ['Anna', ['Anna', 'Boris'], 'Boris'],
  ['Anna', ['', 'Anna', 'Boris'], 'Boris'],
  ['Anna', ['Anna', 'Boris', 'Clara'], null],
  ['anna', ['Anna', 'Boris'], null],
  [null, ['Anna', 'Boris'], null],
])('In the chat %s of %j I am %s', (title, names, me) => {
  const chat = { ...chatOf(...names.map(author => ({ author }))), title }
  expect(guessMe(chat, authorsOf(chat))).toBe(me)
})
