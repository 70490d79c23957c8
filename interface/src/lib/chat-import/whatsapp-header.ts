export type WhatsAppHeader = {
  /** The numbers of the date as they are written. */
  a: number
  b: number
  c: number
  sep: string
  yearFirst: boolean
  /** By its signs: French and Arabic never begin with the month. */
  dayFirst: boolean
  h: number
  m: number
  s: number
  ampm: 'a' | 'p' | null
  /** How it is built: one export writes all its headers alike. */
  style: string
  /** What the line says after it. */
  rest: string
}

type DateOrder = 'ymd' | 'mdy' | 'dmy'

const MARKS = '[\\u200e\\u200f\\u202a-\\u202e\\u2066-\\u2069]'
const DIGIT = '[\\d٠-٩۰-۹]'

const LEADING_MARKS = new RegExp(`^${MARKS}+`)
const ALL_MARKS = new RegExp(MARKS, 'g')

/** Arabic has marks between any of these parts. */
const HEADER = new RegExp(
  [
    '^',
    '(\\[?)',
    `(${DIGIT}{1,4})`,
    '([./-])',
    `(${DIGIT}{1,2})`,
    '\\3',
    `(${DIGIT}{1,4})`,
    '([,،]?)',
    '\\s+',
    '(à\\s+)?',
    `(${DIGIT}{1,2})[:.](${DIGIT}{2})(?:[:.](${DIGIT}{2}))?`,
    '(?:\\s*(?:([ap])\\.?\\s?m\\.?|([صم])))?',
    '(\\]?)',
    '(?:\\s+([-–—])\\s+|\\s+|(:)\\s+)',
  ].join(`${MARKS}*`),
  'i',
)

const numberOf = (digits: string) =>
  Number(digits.replace(/[^\d]/g, digit => String(digit.charCodeAt(0) % 16)))

/** Characters that say in which direction to write, and are never seen. */
export const withoutMarks = (text: string) => text.replace(ALL_MARKS, '')

export const withoutLeadingMarks = (text: string) => text.replace(LEADING_MARKS, '')

export function readHeader(line: string): WhatsAppHeader | null {
  const match = HEADER.exec(line)
  if (!match) return null
  const [
    whole,
    open = '',
    a = '',
    sep = '',
    b = '',
    c = '',
    comma = '',
    at,
    h = '',
    m = '',
    s = '',
    half,
    arabicHalf,
    close = '',
    dash,
    colon,
  ] = match
  const yearFirst = a.length === 4
  const dayFirst = Boolean(at || arabicHalf || comma === '،')
  // After a bracket only the name can begin with a dash.
  const gap = open ? '' : (dash && '-') || colon || ' '
  return {
    a: numberOf(a),
    b: numberOf(b),
    c: numberOf(c),
    sep,
    yearFirst,
    dayFirst,
    h: numberOf(h),
    m: numberOf(m),
    s: numberOf(s),
    ampm: arabicHalf ? (arabicHalf === 'م' ? 'p' : 'a') : ((half?.toLowerCase() as 'a' | 'p') ?? null),
    style: `${open}${yearFirst ? 'y' : dayFirst ? 'd' : ''}${sep}${comma}${close}${gap}`,
    rest: line.slice(whole.length),
  }
}

/** Each header with all that stands below it in `rest`. */
export function* headersOf(text: string): Generator<WhatsAppHeader> {
  let open: WhatsAppHeader | null = null
  let restStart = 0
  for (let start = 0, end = 0; end < text.length; start = end + 1) {
    end = text.indexOf('\n', start)
    if (end < 0) end = text.length
    const header = readHeader(text.slice(start, end))
    // A line that is written otherwise than the first header was pasted into a message.
    if (!header || header.style !== (open ?? header).style) continue
    if (open) yield { ...open, rest: text.slice(restStart, start - 1) }
    open = header
    restStart = end - header.rest.length
  }
  if (open) yield { ...open, rest: text.slice(restStart) }
}

/** The colon stands inside a quote that is still open. */
const breaksQuote = (name: string) =>
  [/[«»]/g, /[“”]/g, /"/g].some(quotes => (name.match(quotes)?.length ?? 0) % 2 === 1)

/** Null for what the messenger itself noted. */
export function splitAuthor(rest: string): { author: string; text: string } | null {
  const end = rest.search(/: |\n/)
  if (end < 1 || rest[end] !== ':') return null
  const author = withoutMarks(rest.slice(0, end)).replace(/^~\s*/, '').trim()
  if (!author || author.length > 64 || breaksQuote(author)) return null
  return { author, text: rest.slice(end + 2) }
}

/** What tells how a date is written, the surest sign first. */
const SIGNS: [(header: WhatsAppHeader) => boolean, DateOrder][] = [
  [({ yearFirst }) => yearFirst, 'ymd'],
  [({ a }) => a > 12, 'dmy'],
  [({ b }) => b > 12, 'mdy'],
  [({ sep, dayFirst }) => sep === '.' || dayFirst, 'dmy'],
  [({ ampm }) => ampm !== null, 'mdy'],
]

/** Decided once for a file: one line alone often reads both ways. */
export function dateOrder(headers: Iterable<WhatsAppHeader>): DateOrder {
  let surest = SIGNS.length
  for (const header of headers) {
    const sign = SIGNS.findIndex(([holds]) => holds(header))
    if (sign >= 0 && sign < surest) surest = sign
  }
  return SIGNS[surest]?.[1] ?? 'dmy'
}

/** Days since 1970 of a date in the calendar of Iran, whose year begins in March. */
const persianDay = (year: number, month: number, day: number) =>
  365 * (year - 1) +
  Math.floor((8 * year + 21) / 33) +
  30 * (month - 1) +
  Math.min(month - 1, 6) +
  day -
  492_269

/** The date and time as they are written, in UTC. */
export function headerClock({ a, b, c, h, m, s, ampm }: WhatsAppHeader, order: DateOrder): number {
  const [year, month, day] = { ymd: [a, b, c], mdy: [c, a, b], dmy: [c, b, a] }[order] as [
    number,
    number,
    number,
  ]
  const noon = ampm === 'p' && h < 12 ? 12 : ampm === 'a' && h === 12 ? -12 : 0
  const isPersian = year >= 1300 && year < 1500
  const date = isPersian
    ? ([1970, 0, 1 + persianDay(year, month, day)] as const)
    : ([year < 100 ? year + 2000 : year, month - 1, day] as const)
  return Date.UTC(...date, h + noon, m, s)
}

/** When a clock on this device showed it. */
export function clockHere(clock: number): number {
  const date = new Date(clock)
  return new Date(
    date.getUTCFullYear(),
    date.getUTCMonth(),
    date.getUTCDate(),
    date.getUTCHours(),
    date.getUTCMinutes(),
    date.getUTCSeconds(),
  ).getTime()
}
