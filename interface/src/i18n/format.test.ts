/*
 * Pins down how counts, sizes, dates and filled-in names are written in different languages. Most
 * checks go through createFormatter, with the clock held at 00:01 on 19 March 2026, so that a
 * moment two minutes old already belongs to the day before. Russian and English are imported
 * directly, while tests over many languages load each dictionary as the app can. Dates are built
 * from local parts, so the results don't hang on the time zone of the machine.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stripBidi } from '@/lib/text/safety'
import { arabicForm, arabicFormByRule } from './arabic-form'
import { writeDate } from './dates'
import { en } from './en'
import { fill } from './fill'
import { createFormatter } from './format'
import { fromRight } from './from-right'
import { type LanguageCode, loadDictionary, localeOf } from './languages'
import { ru } from './ru'

const russian = createFormatter(ru, 'ru', 'ru-RU')
const english = createFormatter(en, 'en', 'en-GB')

/** A Thursday. */
const now = new Date(2026, 2, 19, 0, 1)
/**
 * A negative span gives a moment in the future.
 */
const ago = (ms: number) => now.getTime() - ms
const [second, minute, hour, day] = [1000, 60_000, 3_600_000, 86_400_000]

beforeEach(() => vi.useFakeTimers({ now }))
afterEach(() => vi.useRealTimers())

test('Values are put in as they are, once', () => {
  // The value of a holds a placeholder and the signs that String.replace treats specially. Both
  // must come out untouched, which holds because fill makes one pass and returns its text from a
  // function.
  expect(fill('{a} and {a}, {b}', { a: '{b} $& $1', b: 0 })).toBe('{b} $& $1 and {b} $& $1, 0')
  // Zero is a value, null is not. Every plain object inherits "constructor", so this name fails if
  // fill looks beyond own keys.
  expect(fill('{count} {name} {gone} {constructor}', { count: 0, gone: null })).toBe(
    '0 {name} {gone} {constructor}',
  )
})

test('Russian counts', () => {
  const endings = (counts: number[]) => counts.map(count => russian.members(count).split(' ')[1])
  // A set of one word means that all counts in the row share it. The last digit decides for 21 and
  // 101, but 11 and 111 take the form of 5.
  expect(new Set(endings([1, 21, 101]))).toEqual(new Set(['участник']))
  expect(new Set(endings([2, 3, 4, 22, 104]))).toEqual(new Set(['участника']))
  expect(new Set(endings([0, 5, 11, 12, 14, 25, 111, 112]))).toEqual(new Set(['участников']))
})

test.each<[LanguageCode, number[]]>([
  ['en', [1]],
  ['de', [1]],
  ['fr', [0, 1]],
  ['kk', []],
  ['fa', []],
])('%s says "one" of %j', (language, ones) => {
  // Marked words replace the real ones, as only the choice of form is tested.
  const format = createFormatter(
    { ...en, chat: { ...en.chat, membersOne: 'one', membersFew: 'few', membersMany: 'many' } },
    language,
    'en-GB',
  )
  // 21 is in the list because Russian would give it the form of 1, and none of these languages
  // may.
  expect([0, 1, 2, 3, 21].filter(count => format.members(count) === 'one')).toEqual(ones)
})

test('Arabic counts', () => {
  const forms = { 0: 'zero', 1: 'one', 2: 'two', 3: 'few', 10: 'few', 11: 'many', 99: 'many', 103: 'few' }
  const others = { 100: 'other', 101: 'other', 102: 'other' }
  for (const [count, form] of Object.entries({ ...forms, ...others })) {
    // The count stands beside the forms so that a failure names it. The platform's rules and the
    // hand-written ones must agree: 103 leaves 3 after division by 100, so "few", while 102 leaves
    // 2, so "other".
    expect([count, arabicForm(+count), arabicFormByRule(+count)]).toEqual([count, form, form])
  }
  const arabic = createFormatter(en, 'ar', 'ar-u-nu-latn')
  // Two is said by the noun alone, without a number. The texts passed in are English, so the
  // Arabic nouns don't come from them.
  expect([arabic.members(2), stripBidi(arabic.members(3))]).toEqual(['عضوان', '3 أعضاء'])
})

test.each<[LanguageCode, string[]]>([
  ['kk', ['0 қатысушы', '1 қатысушы', '21 қатысушы', '1,5 МБ']],
  ['tg', ['0 аъзо', '1 аъзо', '21 аъзо', '1,5 МБ']],
  ['uz', ['0 aʼzo', '1 aʼzo', '21 aʼzo', '1,5 MB']],
  ['ky', ['0 катышуучу', '1 катышуучу', '21 катышуучу', '1,5 МБ']],
  ['ar', ['0 عضو', 'عضو واحد', '21 عضوًا', '1.5 ميغابايت']],
  ['pt', ['0 membros', '1 membro', '21 membros', '1,5 MB']],
  ['fr', ['0 membre', '1 membre', '21 membres', '1,5 Mo']],
  ['de', ['0 Mitglieder', '1 Mitglied', '21 Mitglieder', '1,5 MB']],
  ['tr', ['0 üye', '1 üye', '21 üye', '1,5 MB']],
  ['fa', ['0 عضو', '1 عضو', '21 عضو', '1,5 مگابایت']],
])('%s writes counts and sizes its own way', async (code, expected) => {
  const { members, bytes } = createFormatter(await loadDictionary(code), code, localeOf(code))
  // 1_572_864 is 1.5 × 1024 × 1024.
  const written = [...[0, 1, 21].map(members), bytes(1_572_864)]
  // Direction marks can't be seen in a failure, so they are taken out before comparing.
  expect(written.map(stripBidi)).toEqual(expected)
})

test('What is read from the right keeps names and their signs together', () => {
  expect(fromRight('بحث')).toBe('بحث')
  expect(fromRight('Velmo')).toBe('Velmo')
  const filled = fill(fromRight('إلى @{id}\n{percent}% بحث'), { id: 'anna', percent: 50 })
  // Each line is wrapped by itself. The name is isolated together with its @, but 50 is not, since
  // fill isolates only strings.
  expect(filled).toBe('\u200f\u2067إلى \u2068@anna\u2069\u2069\n\u200f\u206750% بحث\u2069')
})

test('Nothing has words of its own', () => {
  expect([english.votes(0), english.votes(undefined), english.votes(1)]).toEqual([
    'No votes yet',
    'No votes yet',
    '1 vote',
  ])
  expect([english.newStories(0), english.newStories(2)]).toEqual(['Stories', 'Stories, 2 new'])
  // A count below zero reads as none.
  expect([english.unreadNew(-1), english.unreadNew(2)]).toEqual(['No new messages', '2 new'])
})

// 1_023_999 is just under 1000 × 1024 and rounds to 1000 KB, so megabytes begin at 1_024_000, not
// at 1_048_576. A single byte already reads as 1 KB, and NaN as 0.
test.each([
  [Number.NaN, '0 КБ', '0 KB'],
  [1, '1 КБ', '1 KB'],
  [1_023_999, '1000 КБ', '1000 KB'],
  [1_024_000, '1 МБ', '1 MB'],
  [1_572_864, '1,5 МБ', '1.5 MB'],
  [157_286_400, '150 МБ', '150 MB'],
])('%d bytes', (size, inRussian, inEnglish) => {
  expect([russian.bytes(size), english.bytes(size)]).toEqual([inRussian, inEnglish])
})

// Spans are rounded before the unit is chosen: 90 s is 1.5 min and reads 2, 59.5 min becomes 1 h,
// 23.7 h becomes a full day. A moment 23.4 h ago still reads in hours, though the calendar day has
// changed.
test.each([
  [-hour, 'online'],
  [89 * second, 'online'],
  [90 * second, 'last seen 2 min ago'],
  [59.5 * minute, 'last seen 1 h ago'],
  [23.4 * hour, 'last seen 23 h ago'],
  [23.7 * hour, 'last seen yesterday'],
  [3 * day, 'last seen Mon'],
])('Seen %d ms ago', (ms, presence) => {
  expect(english.presence(ago(ms))).toBe(presence)
})

test.each<[LanguageCode, string, string]>([
  [
    'en',
    'seen 09:30, seen yesterday, seen Wed, seen 06/03',
    'created today, created yesterday, created 18 March',
  ],
  [
    'ru',
    'в сети 09:30, в сети вчера, в сети ср, в сети 06.03',
    'создан сегодня, создан вчера, создан 18 марта',
  ],
  [
    'de',
    'zuletzt aktiv: 09:30, zuletzt aktiv: gestern, zuletzt aktiv: Mi, zuletzt aktiv: 06.03.',
    'erstellt: heute, erstellt: gestern, erstellt: 18. März',
  ],
  [
    'tr',
    'son görülme 09:30, son görülme dün, son görülme çar, son görülme 06/03',
    'oluşturma: bugün, oluşturma: dün, oluşturma: 18 Mart',
  ],
  [
    'tg',
    'онлайн: 09:30, онлайн: дирӯз, онлайн: чшб, онлайн: 06-03',
    'Имрӯз сохта шуд, Дирӯз сохта шуд, 18 Март сохта шуд',
  ],
])('Days inside a sentence in %s', async (code, seen, created) => {
  // Noon on a Friday: the days below are today, yesterday, Wednesday and two weeks ago.
  vi.setSystemTime(new Date(2026, 2, 20, 12))
  const { privacy, passkeys, ...text } = await loadDictionary(code)
  const { timeIn, dayIn } = createFormatter({ privacy, ...text }, code, localeOf(code))
  const days = [20, 19, 18, 6].map(date => new Date(2026, 2, date, 9, 30))
  expect(days.map(when => timeIn(privacy.deviceSeen, { when })).join(', ')).toBe(seen)
  const three = days.slice(0, 3).map(date => dayIn(passkeys.createdOn, { date }))
  expect(three.join(', ')).toBe(created)
})

test('Days change at midnight', () => {
  // 23:59 of the day before.
  const lateYesterday = ago(2 * minute)
  expect([russian.listTime(lateYesterday), russian.dayLabel(lateYesterday)]).toEqual(['Вчера', 'Вчера'])
  expect([russian.listTime(now), russian.dayLabel(now)]).toEqual(['00:01', 'Сегодня'])
  // A moment in the future, as from a clock that runs ahead, is treated as today.
  expect([russian.listTime(ago(-day)), russian.dayLabel(ago(-day))]).toEqual(['00:01', 'Сегодня'])
})

test('Older days', () => {
  // Six days back is a Friday. Seven would be a Thursday again, like today, so the date takes
  // over.
  expect([ago(6 * day), ago(7 * day)].map(russian.listTime)).toEqual(['пт', '12.03'])
  // The year is left out up to 364 days back, even though 20 March here lies in 2025. The span
  // decides, not the calendar year.
  expect([ago(7 * day), ago(364 * day)].map(english.dayLabel)).toEqual(['12 March', '20 March'])
  expect(english.dayLabel(ago(365 * day))).toBe('19 March 2025')
})

test('Lists write times as the platform would', () => {
  const styles = {
    clock: { hour: '2-digit', minute: '2-digit' },
    weekday: { weekday: 'short' },
    dayMonth: { day: '2-digit', month: '2-digit' },
  } as const
  // writeDate has its own tables for these two locales, and this compares them with Intl. Steps of
  // 25 hours move the hour along with the day, so the walk meets every hour, weekday and month.
  for (const locale of ['ru-RU', 'en-GB'])
    for (
      let date = new Date(2026, 0, 1, 0, 5);
      date.getFullYear() === 2026;
      date = new Date(date.getTime() + 25 * hour)
    )
      for (const style of ['clock', 'weekday', 'dayMonth'] as const)
        expect(writeDate(date, style, locale)).toBe(
          new Intl.DateTimeFormat(locale, styles[style]).format(date),
        )
})

test('A time that can’t be read says nothing and breaks nothing', () => {
  expect([english.clock('soon'), english.listTime(Number.NaN), english.dayLabel('')]).toEqual(['', '', ''])
  expect([english.presence('soon'), english.presence(null)]).toEqual([
    'last seen recently',
    'last seen recently',
  ])
})

test('A call of more than an hour counts on in minutes', () => {
  // 4503 s is 75 × 60 + 3.
  expect([59, 3600, 4503].map(english.callDuration)).toEqual(['0:59', '60:00', '75:03'])
})
