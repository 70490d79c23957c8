/*
 * Checks the reading of WhatsApp exports from whole files down to single lines. A long made-up
 * chat is written in several header forms and must come back unchanged; tables of short cases then
 * cover dates, pasted headers, notes of the messenger, attachments and titles. Most cases put a
 * line behind `HEAD` and read it through `parse` or `textsOf`. Expected times are built in the
 * zone of the device, as the parser does, so the tests do not depend on where they run.
 */
import { expect, test } from 'vitest'
import { type ImportStubTexts, keysOf, planRows } from './plan'
import { looksLikeWhatsApp, parseWhatsApp, whatsAppTitle } from './whatsapp'
import { kindOfFile } from './whatsapp-media'

/**
 * Reads both ways; with no surer sign in the file it is 12 January.
 */
const HEAD = '12/01/2020, 10:00 - '
const MARK = '\u200e'

/**
 * The names in `files` are the attachments that lie beside the text; all others are missing.
 */
const parse = (text: string, ...files: string[]) => parseWhatsApp(text, name => files.includes(name)).messages

const textsOf = (text: string) => parse(text).map(message => `${message.author}: ${message.text}`)

const two = (value: number) => String(value).padStart(2, '0')

/**
 * Local hours, because `at` in a parsed message is what a clock on this device showed.
 */
const clock = (at: Date) => `${two(at.getHours())}:${two(at.getMinutes())}`

/**
 * Each form has its own `style`, so the dates pasted in `SAID` must not pass for headers in any of
 * them.
 */
const FORMS: Record<string, (at: Date) => string> = {
  'month first': at =>
    `${at.getMonth() + 1}/${at.getDate()}/${at.getFullYear() % 100}, ${at.getHours() % 12 || 12}:${two(at.getMinutes())}\u202f${at.getHours() < 12 ? 'AM' : 'PM'} - `,
  'day first': at => `${two(at.getDate())}/${two(at.getMonth() + 1)}/${at.getFullYear()}, ${clock(at)} - `,
  'year first': at => `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())}, ${clock(at)} - `,
  'points in brackets': at =>
    `[${two(at.getDate())}.${two(at.getMonth() + 1)}.${at.getFullYear() % 100}, ${clock(at)}:00] `,
}

/**
 * Texts that tempt the parser: lists with colons, blank lines, log lines and dates that look like
 * headers, a text that begins with a line break, and signs such as '<' and brackets.
 */
const SAID = [
  'Привет 😀',
  'Three things:\n- milk: 2\n\n- bread (white) [or not]',
  'It says\n2024-03-05 22:05:01 ERROR: db down\n2024-03-05 22:05:02 INFO: up again',
  '12.05.2024 10:00 dentist\n13.05.2024 11:30 school: parents',
  '\n[see below]\n12/05 10:00 - Anna: no',
  'ok',
  '👨‍👩‍👧 <3: yes',
]
/**
 * Names with an object's special key, a phone number and a closed pair of quotes, which must not
 * be taken for a quote that is still open.
 */
const PEOPLE = ['Anna', 'Борис', '+7 999 123-45-67', '__proto__', 'Саша "Гараж"']

/** Every fifth message is the one before it, said again in the same minute. */
const chat = Array.from({ length: 10_000 }, (_, at) => {
  // Message 4 takes the number 3 and so repeats its time, author and text. The day moves on after
  // 16 numbers and the hours run from 8 to 23, so times never go back.
  const n = at - (at % 5 === 4 ? 1 : 0)
  return {
    at: new Date(2019, 11, 30 + (n >> 4), 8 + (n & 15), n % 60).getTime(),
    author: PEOPLE[n % PEOPLE.length]!,
    text: SAID[n % SAID.length]!,
  }
})

test.each(Object.entries(FORMS))('A chat written %s gives back what was said', (_, form) => {
  // Joined with `\r\n`, while the texts hold a bare `\n`; both must end up as the same line break.
  const file = chat.map(({ at, author, text }) => `${form(new Date(at))}${author}: ${text}`).join('\r\n')
  const parsed = parseWhatsApp(file)
  const read = parsed.messages.map(({ at, author, text }) => ({ at, author, text }))
  expect(read.length).toBe(chat.length)
  // Keeps just the messages that differ, so a failure does not print all ten thousand.
  expect(read.filter((message, n) => JSON.stringify(message) !== JSON.stringify(chat[n]))).toEqual([])
  const keys = keysOf(parsed)
  // Repeated messages in one minute still need keys of their own, and a second reading of the file
  // must give the same keys again.
  expect(new Set(keys).size).toBe(chat.length)
  expect(keysOf(parseWhatsApp(file))).toEqual(keys)
})

// The second line of a case can settle the first: 13/01 proves that the day comes first, 01/13
// that the month does, even when it stands in a note that is not imported. 31.02.2020 rolls over
// to 2 March, and 1399/1/1 is in the calendar of Iran.
test.each([
  ['12/01/2020, 10:00 - A: hi', '2020-01-12 10:00:00'],
  ['12/01/2020, 10:00 - A: hi\n13/01/2020, 10:00 - A: hi', '2020-01-12 10:00:00'],
  ['12/01/2020, 10:00 - A: hi\n01/13/2020, 10:00 - A: hi', '2020-12-01 10:00:00'],
  ['12/01/2020, 10:00 - A: hi\n01/13/2020, 10:00 - Messages are encrypted', '2020-12-01 10:00:00'],
  ['[12.01.20, 10:00:05] A: hi', '2020-01-12 10:00:05'],
  ['2020-01-12 22:05 - A: hi', '2020-01-12 22:05:00'],
  ['1/12/20, 10:05 PM - A: hi', '2020-01-12 22:05:00'],
  ['1/12/20, 12:05 a. m. - A: hi', '2020-01-12 00:05:00'],
  ['1/12/20, 12:05 pm - A: hi', '2020-01-12 12:05:00'],
  ['31.02.2020 10.00: A: hi', '2020-03-02 10:00:00'],
  [`${MARK}[12.01.20, 10:00:05] ${MARK}~ A: hi`, '2020-01-12 10:00:05'],
  ['03/04/2020 à 22:05 - A: hi', '2020-04-03 22:05:00'],
  ['[03/04/2020 à 22:05:07] A: hi', '2020-04-03 22:05:07'],
  ['3\u200f/4\u200f/2020، 10:05 م - A: hi', '2020-04-03 22:05:00'],
  ['\u200f[٣\u200f/٤\u200f/٢٠٢٠، ١٢:٠٥:٠٧ ص] A: hi', '2020-04-03 00:05:07'],
  ['[۱۳۹۹/۱/۱،\u200f ۲۲:۰۵:۰۷] A: hi', '2020-03-20 22:05:07'],
  ['۱۳۹۹/۱۲/۳۰, ۲۲:۰۵ - A: hi', '2021-03-20 22:05:00'],
])('%j was written at %s', (text, time) => {
  // The same figures read twice: without a zone for `at`, with a Z as UTC for `clock`.
  const [at, clock] = [new Date(time).getTime(), Date.parse(`${time}Z`)]
  expect(parse(text)[0]).toEqual({ at, clock, author: 'A', kind: 'text', text: 'hi' })
})

// Digits are converted and marks dropped for the header alone; the text has to keep both.
test('What people wrote keeps its own digits and marks', () => {
  const said = 'رقمي \u202b٠٥٥ à 5،\u202c م'
  expect(textsOf(`٣/٤/٢٠٢٠، ١٠:٠٥ م - سارة: ${said}`)).toEqual([`سارة: ${said}`])
})

test('One export has the same keys in every zone, and those it had are still known', () => {
  // Clocks in Istanbul jumped from 03:00 to 04:00 that night, so 03:30 never showed there. `at`
  // shifts in such a case, while `clock` keeps the written time.
  const file = [...'0123'].map(hour => `29/03/2015, 0${hour}:30 - Anna: ok`).join('\n')
  const zone = process.env.TZ
  try {
    const [utc, ...others] = ['UTC', 'Asia/Almaty', 'Europe/Istanbul', 'America/Sao_Paulo'].map(name => {
      // Node takes up a changed TZ at once, so each pass reads the same file as if in another
      // zone.
      process.env.TZ = name
      const chat = parseWhatsApp(file)
      return { chat, rows: planRows(chat, null, {} as ImportStubTexts) }
    })
    // In UTC `at` and `clock` are equal, so there is no differing former key to remember.
    expect(utc!.rows.map(({ knownBy }) => knownBy)).toEqual(Array(4).fill(undefined))
    for (const { chat, rows } of others) {
      expect(rows.map(({ key }) => key)).toEqual(keysOf(utc!.chat))
      // Without `clock` the keys come out as they did from `at` alone; rows must still list these
      // in `knownBy`, or chats imported earlier would not be recognised.
      const former = keysOf({ ...chat, messages: chat.messages.map(({ clock: _, ...rest }) => rest) })
      expect(rows.map(({ key, knownBy }) => knownBy!.find(each => each !== key))).toEqual(former)
    }
  } finally {
    process.env.TZ = zone
  }
})

// Each line differs from `HEAD` in one part of its `style`: `HEAD` gives `/,-`, the line with a
// colon `/,:`. It therefore stays in the message above it.
test.each([
  ['12/01/2020, 10:01 Boris: a blank'],
  ['12/01/2020, 10:01: Boris: a colon'],
  ['12/01/2020 10:01 - Boris: no comma'],
  ['12.01.2020, 10:01 - Boris: points'],
  ['2020/01/12, 10:01 - Boris: the year first'],
  ['[12/01/2020, 10:01] Boris: a bracket'],
])('"%s" was pasted where headers are written otherwise', line => {
  expect(textsOf(`${HEAD}Anna: look\n${line}\n${HEAD}Anna: see?`)).toEqual([
    `Anna: look\n${line}`,
    'Anna: see?',
  ])
})

// The pattern takes the dash for part of the header, but behind a bracket the style leaves it out,
// so both lines still count as alike.
test('After a bracket a name may begin with a dash', () => {
  expect(textsOf('[12.01.20, 10:00:05] Anna: hi\n[12.01.20, 10:00:06] - Boris -: hi')).toHaveLength(2)
})

// The cases fall out at different steps. `splitAuthor` refuses a line break before the colon, an
// open quote, 65 letters or an empty name; `contentOf` refuses deleted messages, marked notes and
// a text of marks and blanks.
test.each([
  ['Messages and calls are end-to-end encrypted.\nTap to learn more: here'],
  ['Anna changed the subject to “Trip: May”'],
  ['Анна изменила тему группы с «Дача» на «Дача: май»'],
  ['Anna changed the subject from "Trip" to "Trip: May"'],
  [`${'x'.repeat(65)}: hi`],
  [': hi'],
  ['Anna: This message was deleted'],
  ['Anna: Вы удалили это сообщение.'],
  [`Family: ${MARK}Anna added Boris`],
  [`Семья: ${MARK}Анна изменила тему на «Дача»`],
  [`Семья: ${MARK}Борис создал(а) группу`],
  [`Anna: ${MARK}  \n `],
])('%j is no message of a person', line => {
  // The message that follows shows that reading goes on after a dropped line.
  expect(textsOf(`${HEAD}${line}\n${HEAD}Anna: hi`)).toEqual(['Anna: hi'])
})

// Pairs show what decides: 'image omitted' is a photo only with the mark, '<…>' a label only with
// nothing below it, and a .dwg file an attachment only if it exists. 'lost.opus' has a known
// extension, so its name is kept though the file is missing.
test.each<[string, object]>([
  [`${MARK}image omitted`, { kind: 'photo', text: '', file: null }],
  ['image omitted', { kind: 'text', text: 'image omitted' }],
  [`${MARK}аудиофайл отсутствует\nслушай`, { kind: 'voice', text: 'слушай', file: null }],
  ['<Media omitted>', { kind: 'media', text: '', file: null }],
  ['<Без медиафайлов>\nвот', { kind: 'text', text: '<Без медиафайлов>\nвот' }],
  [
    'pic.jpg (file attached)\nLook: me',
    { kind: 'photo', text: 'Look: me', file: 'pic.jpg', fileName: 'pic.jpg' },
  ],
  [`${MARK}<attached: lost.opus>`, { kind: 'voice', text: '', file: null, fileName: 'lost.opus' }],
  ['plan.dwg (file attached)', { kind: 'file', text: '', file: 'plan.dwg', fileName: 'plan.dwg' }],
  ['other.dwg (file attached)', { kind: 'text', text: 'other.dwg (file attached)' }],
  ['a: b <This message was edited>', { kind: 'text', text: 'a: b' }],
  ['Bob added me', { kind: 'text', text: 'Bob added me' }],
  ['one  \n\ntwo\n\n \n', { kind: 'text', text: 'one  \n\ntwo' }],
])('%j is read as what it stands for', (said, message) => {
  const [read] = parse(`${HEAD}Anna: ${said}`, 'pic.jpg', 'plan.dwg')
  const clock = Date.UTC(2020, 0, 12, 10)
  // Strict, so that a field set to undefined does not pass for one that is absent: plain text has
  // neither `file` nor `fileName`.
  expect(read).toStrictEqual({ at: new Date(2020, 0, 12, 10).getTime(), clock, author: 'Anna', ...message })
})

// 'GIF' counts in capitals alone, which makes 'gif.mp4' a video. 'constructor' has no extension
// and must not hit an inherited property.
test('Files are known by their names', () => {
  const kinds = Object.entries({
    'PTT-1.opus': 'voice',
    'note.ogg': 'voice',
    'AUDIO-1.m4a': 'voice',
    'song.mp3': 'audio',
    'STK-1.webp': 'sticker',
    'media/00-STICKER-1.webp': 'sticker',
    'GIF-1.mp4': 'gif',
    'gif.mp4': 'video',
    'pic.HEIC': 'photo',
    'Anna.vcf': 'contact',
    'report.pdf': 'file',
    constructor: 'file',
  })
  expect(kinds.map(([name]) => [name, kindOfFile(name)])).toEqual(kinds)
})

test('An export is known by two of its first lines', () => {
  const one = `${HEAD}Anna: hi\n`
  // In turn: two headers, one, two that come after the first twenty lines, and two in a text
  // without any `\n`, which is one line to this check.
  expect(
    [one + one, one, 'note\n'.repeat(20) + one + one, (one + one).replaceAll('\n', '\r')].map(
      looksLikeWhatsApp,
    ),
  ).toEqual([true, false, false, false])
})

// A title of blanks alone is no title and gives null.
test.each([
  ['WhatsApp Chat with Friends.zip', 'Friends'],
  ['WhatsApp Chat - Anna.TXT', 'Anna'],
  ['Чат WhatsApp с Друзьями.txt', 'Друзьями'],
  ['Чат WhatsApp с .txt', null],
  ['notes.txt', null],
])('%s is named after %s', (name, title) => {
  expect(whatsAppTitle(name)).toBe(title)
})
