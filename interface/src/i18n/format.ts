/*
 * Turns moments, counts and byte sizes into text for the interface language. `createFormatter`
 * closes over the texts, language and locale once, and `useFormat` hands out one such object per
 * language code. `written` turns unreadable moments into an empty string before a style is
 * applied, and `phrase` builds the counting functions, which pick a plural form and fill the
 * number in. The texts come from `useStartI18n`, so a sentence used here has to be part of
 * `startTexts` as well.
 */
import { ONLINE_MS } from '@/lib/media-kinds/people'
import { serverNow } from '@/lib/server-time'
import { arCounts } from './arabic-counts'
import { arabicForm } from './arabic-form'
import { type DateStyle, daysAgo, type Moment, writeDate } from './dates'
import { fill } from './fill'
import { fromRight } from './from-right'
import type { LanguageCode } from './languages'
import { useStartI18n } from './start'
import type { StartTexts } from './start-texts'

export type Formatter = ReturnType<typeof createFormatter>

/** Minutes stay unsplit: a call of 75 minutes reads 75:03. */
export const callDuration = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`

/**
 * The language code is enough as a key, because text and locale both follow from it.
 */
const formatters = new Map<LanguageCode, Formatter>()

/** Times, counts and sizes as the chosen language writes them. The same object until the language changes. */
export function useFormat(): Formatter {
  const { text, uiLanguage, locale } = useStartI18n()
  let formatter = formatters.get(uiLanguage)
  if (!formatter) {
    formatter = createFormatter(text, uiLanguage, locale)
    formatters.set(uiLanguage, formatter)
  }
  return formatter
}

export function createFormatter(text: StartTexts, language: LanguageCode, locale: string) {
  const { chat, chats, common, polls, stories, widget } = text

  /** An unreadable time gives no text: the platform's formatter would throw and take the screen down. */
  const written = (write: (date: Date) => string) => (moment: Moment) => {
    const date = new Date(moment)
    return Number.isNaN(date.getTime()) ? '' : write(date)
  }
  const as = (style: DateStyle) => (date: Date) => writeDate(date, style, locale)

  // Arabic takes its sentences from `arCounts` and gets its direction marks here; the texts passed
  // in serve the other languages. With only `one` given, all three forms are the same sentence.
  const phrase = (arabic: keyof typeof arCounts, one: string, few = one, many = few) => {
    const forms = { one, few, many }
    return (count: number) =>
      fill(
        language === 'ar'
          ? fromRight(arCounts[arabic][arabicForm(count)])
          : forms[countForm(language, count)],
        {
          count,
        },
      )
  }

  const clock = written(as('clock'))
  // A moment in the future counts as today. Weekdays stop at six days, since seven days ago has
  // the same name as today.
  const listTime = written(date => {
    const days = daysAgo(date)
    if (days <= 0) return clock(date)
    if (days === 1) return chat.yesterday
    return days < 7 ? as('weekday')(date).replace('.', '') : as('dayMonth')(date)
  })
  const dayLabel = written(date => {
    const days = daysAgo(date)
    if (days <= 0) return chat.today
    if (days === 1) return chat.yesterday
    return as(days < 365 ? 'day' : 'dayYear')(date)
  })

  // Weekdays keep their capital in English and German, but "Yesterday", one day ago, becomes small
  // there too.
  const isCapital = (days: number) => days > 1 && (language === 'en' || language === 'de')
  /** Inside a sentence a day's name is small, unless the language writes it big; clock times and dates stay. */
  const inside =
    (write: (time: Moment) => string, isName: (days: number) => boolean) =>
    /** The times stand where the sentence names them; its first word keeps its capital. */
    (sentence: string, times: Readonly<Record<string, Moment>>) => {
      const texts = Object.entries(times).map(([name, time]) => {
        const days = daysAgo(new Date(time))
        const isSmall = isName(days) && !isCapital(days) && !sentence.startsWith(`{${name}}`)
        return [name, isSmall ? write(time).toLocaleLowerCase(locale) : write(time)]
      })
      return fill(sentence, Object.fromEntries(texts))
    }
  // One to six days ago gives a name, today a clock time, and anything older a date.
  const timeIn = inside(listTime, days => days > 0 && days < 7)
  const dayIn = inside(dayLabel, days => days < 2)

  const minutesAgo = phrase('lastSeenMinutes', chat.lastSeenMinutes)
  const hoursAgo = phrase('lastSeenHours', chat.lastSeenHours)
  function presence(lastSeen?: Moment | null): string {
    // A missing value and an unreadable one both become NaN and read as "recently".
    const seen = new Date(lastSeen ?? Number.NaN).getTime()
    if (Number.isNaN(seen)) return chat.lastSeenRecently
    const passed = serverNow() - seen
    if (passed < ONLINE_MS) return chat.online
    // Rounding can lift a value over a limit: 59.5 minutes become 60 and read as 1 hour, and 23.5
    // hours become 24 and go to `timeIn`.
    const minutes = Math.round(passed / 60_000)
    if (minutes < 60) return minutesAgo(minutes)
    const hours = Math.round(minutes / 60)
    if (hours < 24) return hoursAgo(hours)
    return timeIn(chat.lastSeenAt, { when: seen })
  }

  const votes = phrase('votes', polls.votesOne, polls.votesFew, polls.votesMany)
  const newStories = phrase('newStories', stories.stackNewOne, stories.stackNewFew, stories.stackNewMany)
  const unreadNew = phrase('unreadNew', widget.unreadOne, widget.unreadFew, widget.unreadMany)

  function bytes(size: number): string {
    const kilobytes = Number.isFinite(size) && size > 0 ? size / 1024 : 0
    // Megabytes begin at 1000 KB, not 1024: 1,024,000 bytes give 0.98, written as "1". Zero,
    // negative and non-finite sizes read 0, while 200 bytes are raised to 1.
    if (kilobytes < 1000) return fill(common.bytesKB, { n: kilobytes && Math.max(1, Math.round(kilobytes)) })
    const megabytes = kilobytes / 1024
    // 2,621,440 bytes give "2.5", which German shows as "2,5"; from 100 on the decimal is dropped.
    const n = megabytes >= 100 ? String(Math.round(megabytes)) : megabytes.toFixed(1).replace('.0', '')
    const hasPoint = language === 'en' || language === 'ar'
    return fill(common.bytesMB, { n: hasPoint ? n : n.replace('.', ',') })
  }

  return {
    clock,
    /** For rows of lists: the hour today, then the weekday, then the date. */
    listTime,
    /** For headings: "Today", "Yesterday", then the date. */
    dayLabel,
    /** The two inside a sentence: `timeIn('seen {when}', { when: seenAt })`. */
    timeIn,
    dayIn,
    presence,
    members: phrase('members', chat.membersOne, chat.membersFew, chat.membersMany),
    subscribers: phrase('subscribers', chat.subscribersOne, chat.subscribersFew, chat.subscribersMany),
    chats: phrase('chats', chats.archiveCountOne, chats.archiveCountFew, chats.archiveCountMany),
    photos: phrase('photos', chats.previewPhotosOne, chats.previewPhotosFew, chats.previewPhotosMany),
    votes: (count?: number | null) => (count ? votes(count) : polls.votesNone),
    newStories: (count: number) => (count > 0 ? newStories(count) : stories.stack),
    unreadNew: (count: number) => (count > 0 ? unreadNew(count) : widget.unreadNone),
    bytes,
    callDuration,
    /** For texts that only some languages write differently for one. */
    counted: (count: number, one: string, many: string) =>
      fill(countForm(language, count) === 'one' ? one : many, { count }),
  }
}

/**
 * Arabic gets here only through `counted`, where it takes `many` even for 1.
 */
function countForm(language: LanguageCode, count: number): 'one' | 'few' | 'many' {
  switch (language) {
    case 'en':
    case 'pt':
    case 'de':
      return count === 1 ? 'one' : 'many'
    case 'fr':
      // Zero is singular in French: 0 and 1 give `one`, 2 gives `many`.
      return Math.abs(count) < 2 ? 'one' : 'many'
    case 'ru':
      return russianForm(count)
    default:
      return 'many'
  }
}

/**
 * The last two digits are checked before the last one, or else 11 would read like 21. So 21 is
 * `one`, 24 is `few` and 112 is `many`.
 */
function russianForm(count: number) {
  const [hundreds, tens] = [count % 100, count % 10]
  if (hundreds >= 11 && hundreds <= 14) return 'many'
  if (tens === 1) return 'one'
  return tens >= 2 && tens <= 4 ? 'few' : 'many'
}
