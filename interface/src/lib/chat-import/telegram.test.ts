/*
 * Checks how Telegram's exported JSON is read, from listing the chats to the text and fields of
 * single messages. Most cases go through `parse`, which wraps raw messages in a document, takes
 * the first chat listed and parses it. Raw values are deliberately odd, with nulls, wrong types
 * and notes in place of paths, since the reader has to get through them without throwing.
 */
import { expect, test } from 'vitest'
import { parseTelegram, telegramChats, telegramText } from './telegram'

/**
 * The stamp in `message`, 1578866700 seconds, in milliseconds.
 */
const AT = 1578866700000

const parse = (...messages: unknown[]) => parseTelegram(telegramChats({ messages })[0]!).messages

const message = (fields: object) => ({
  type: 'message',
  date_unixtime: '1578866700',
  from: 'Anna',
  text: '',
  ...fields,
})

test.each<[object, object]>([
  [{ text: 'hi' }, { kind: 'text', text: 'hi' }],
  [
    { photo: 'photos/1.jpg', text: 'look' },
    { kind: 'photo', text: 'look', file: 'photos/1.jpg' },
  ],
  [{ photo: null }, { kind: 'photo' }],
  [{ photo: '(File not included.)' }, { kind: 'photo' }],
  [
    { file: 'files/1.png', mime_type: 'image/png' },
    { kind: 'photo', file: 'files/1.png' },
  ],
  [
    { file: 'files/a.pdf', file_name: 'a.pdf', mime_type: 'application/pdf' },
    { kind: 'file', file: 'files/a.pdf', fileName: 'a.pdf' },
  ],
  [
    { file: '(File exceeds maximum size.)', media_type: 'voice_message', duration_seconds: 12 },
    { kind: 'voice', duration: 12 },
  ],
  [
    { file: 's.webp', media_type: 'sticker', sticker_emoji: '😀' },
    { kind: 'sticker', file: 's.webp', emoji: '😀' },
  ],
  [
    { poll: { question: 'Lunch?', answers: [{ text: 'Yes' }, { text: ['N', 'o'] }] }, text: 'lost' },
    { kind: 'poll', text: 'Lunch?\n• Yes\n• No' },
  ],
  [
    { location_information: { latitude: 55.75, longitude: 0 }, text: 'here' },
    { kind: 'location', text: 'here\n55.75, 0' },
  ],
  [
    { location_information: { latitude: 55.75 }, text: 'here' },
    { kind: 'location', text: 'here' },
  ],
  [
    { contact_information: { first_name: 'Boris', last_name: '', phone_number: '+7 999' } },
    { kind: 'contact', text: 'Boris +7 999' },
  ],
  [
    { text: 'hi', id: 46, reply_to_message_id: '45', forwarded_from: 'Boris' },
    { kind: 'text', text: 'hi', sourceId: '46', replyTo: '45', forwardedFrom: 'Boris' },
  ],
  [
    { text: 'hi', from: null, forwarded_from: '' },
    { kind: 'text', text: 'hi', author: '' },
  ],
])('%j is read', (fields, read) => {
  // Each case names just what differs from these defaults. `file` is null unless a real path was
  // given, so a note such as "(File not included.)" must not come through as one. `toEqual` passes
  // over fields that are undefined.
  expect(parse(message(fields))).toEqual([{ at: AT, author: 'Anna', text: '', file: null, ...read }])
})

test('What nobody said, and what has no time, is left out', () => {
  const left = [
    null,
    'text',
    message({ type: 'service', text: 'joined' }),
    message({ text: ' \n' }),
    ...[undefined, '1e20', 'soon', 0].map(date_unixtime => message({ date_unixtime, text: 'hi' })),
    message({ date_unixtime: '', date: 'soon', text: 'hi' }),
  ]
  expect(parse(...left)).toEqual([])
})

// These stamps count as absent, even 0, which would otherwise mean 1970. The expected time is
// built from local parts, so the test holds in whatever zone it runs.
test('Without a stamp the local date tells the time', () => {
  const date = '2020-01-12T22:05:00'
  const read = [undefined, 0, '1e20'].map(date_unixtime => message({ date_unixtime, date, text: 'hi' }))
  expect(parse(...read).map(({ at }) => at)).toEqual(Array(3).fill(new Date(2020, 0, 12, 22, 5).getTime()))
})

// A link's target is added in brackets just where it differs from the text shown. The bare number
// in the list adds nothing, and an object outside a list reads as empty.
test.each([
  ['hi', 'hi'],
  [['See ', { type: 'text_link', text: 'site', href: 'a/b' }, '!'], 'See site (a/b)!'],
  [[{ text: 'a/b', href: 'a/b' }, 3, { type: 'bold', text: ' b' }], 'a/b b'],
  [{ text: 'hi' }, ''],
])('%j reads "%s"', (value, text) => {
  expect(telegramText(value)).toBe(text)
})

test('The chats of every kind of export are listed', () => {
  const said = { type: 'message' }
  const chats = (document: unknown) => telegramChats(document).map(({ name, id, count }) => [name, id, count])
  // `messages` at the top means a single chat: it is listed even when empty, and the list beside
  // it is ignored.
  expect(chats({ name: 'Anna', id: 123, messages: [], chats: { list: [{ messages: [said] }] } })).toEqual([
    ['Anna', '123', 0],
  ])
  // In a list, chats in which nobody said anything are left out. The last counts 2 of its 3
  // entries, as `{}` isn't a message, and its missing name and id become empty strings.
  const list = [null, {}, { messages: [{ type: 'service' }] }, { name: null, messages: [said, {}, said] }]
  expect(chats({ chats: { list } })).toEqual([['', '', 2]])
  expect([null, [], 'text', {}, { chats: [] }].flatMap(telegramChats)).toEqual([])
})
