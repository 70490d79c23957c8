import { serverNow } from '@/lib/server-time'
import { fromRight } from './from-right'

/** Whatever reads as a date: a text of the server or milliseconds. */
export type Moment = string | number | Date

const STYLES = {
  clock: { hour: '2-digit', minute: '2-digit' },
  weekday: { weekday: 'short' },
  weekdayDay: { weekday: 'short', day: 'numeric', month: 'short' },
  dayMonth: { day: '2-digit', month: '2-digit' },
  day: { day: 'numeric', month: 'long' },
  dayClock: { day: 'numeric', month: 'long', hour: '2-digit', minute: '2-digit' },
  dayYear: { day: 'numeric', month: 'long', year: 'numeric' },
  month: { month: 'long', year: 'numeric' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>

export type DateStyle = keyof typeof STYLES

const twoDigits = (number: number) => String(number).padStart(2, '0')

const ownStyles = (between: string, week: string) => ({
  clock: (date: Date) => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`,
  weekday: (date: Date) => week.split(' ')[date.getDay()]!,
  dayMonth: (date: Date) => twoDigits(date.getDate()) + between + twoDigits(date.getMonth() + 1),
})

/** What lists show. The platform's first formatter would take 15 ms of every start. */
const own: Record<string, Partial<Record<DateStyle, (date: Date) => string>>> = {
  'ru-RU': ownStyles('.', 'вс пн вт ср чт пт сб'),
  'en-GB': ownStyles('/', 'Sun Mon Tue Wed Thu Fri Sat'),
}

/** Costly to build, and lists ask for one in every row. Null: this one can't be built. */
const formatters = new Map<string, Intl.DateTimeFormat | null>()

export function writeDate(date: Date, style: DateStyle, locale: string): string {
  const ownStyle = own[locale]?.[style]
  if (ownStyle) return ownStyle(date)
  // A formatter keeps the time zone it was built in, and people travel.
  const key = `${locale} ${style} ${new Date().getTimezoneOffset()}`
  let formatter = formatters.get(key)
  if (formatter === undefined) {
    formatter = buildFormatter(locale, STYLES[style])
    formatters.set(key, formatter)
  }
  if (formatter) return fromRight(formatter.format(date))
  return style === 'clock'
    ? date.toLocaleTimeString(undefined, STYLES[style])
    : date.toLocaleDateString(undefined, STYLES[style])
}

function buildFormatter(locale: string, options: Intl.DateTimeFormatOptions) {
  try {
    return new Intl.DateTimeFormat(locale, options)
  } catch {
    return null
  }
}

const midnight = (date: Date) => new Date(date).setHours(0, 0, 0, 0)

/** Calendar days, not spans of 24 hours; rounded, as some days have 23 or 25. */
export const daysAgo = (date: Date) =>
  Math.round((midnight(new Date(serverNow())) - midnight(date)) / 86_400_000)
