export type WhatsAppHeader = {
  /** The numbers of the date as they are written. */
  a: number
  b: number
  c: number
  sep: string
  yearFirst: boolean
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

const LEADING_MARKS = new RegExp(`^${MARKS}+`)
const ALL_MARKS = new RegExp(MARKS, 'g')

const HEADER = new RegExp(
  [
    `^${MARKS}*(\\[?)`,
    '(\\d{1,4})([./-])(\\d{1,2})\\3(\\d{1,4})(,?)\\s+',
    '(\\d{1,2})[:.](\\d{2})(?:[:.](\\d{2}))?(?:\\s*([ap])\\.?\\s?m\\.?)?',
    '(\\]?)(?:\\s+([-–—])\\s+|\\s+|(:)\\s+)',
  ].join(''),
  'i',
)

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
    b,
    c,
    comma = '',
    h,
    m,
    s = 0,
    half = '',
    close = '',
    dash,
    colon,
  ] = match
  const yearFirst = a.length === 4
  // After a bracket only the name can begin with a dash.
  const gap = open ? '' : (dash && '-') || colon || ' '
  return {
    a: Number(a),
    b: Number(b),
    c: Number(c),
    sep,
    yearFirst,
    h: Number(h),
    m: Number(m),
    s: Number(s),
    ampm: half ? (half.toLowerCase() as 'a' | 'p') : null,
    style: `${open}${yearFirst ? 'y' : ''}${sep}${comma}${close}${gap}`,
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
  [({ sep }) => sep === '.', 'dmy'],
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

export function headerTime({ a, b, c, h, m, s, ampm }: WhatsAppHeader, order: DateOrder): number {
  const [year, month, day] = { ymd: [a, b, c], mdy: [c, a, b], dmy: [c, b, a] }[order] as [
    number,
    number,
    number,
  ]
  const noon = ampm === 'p' && h < 12 ? 12 : ampm === 'a' && h === 12 ? -12 : 0
  return new Date(year < 100 ? year + 2000 : year, month - 1, day, h + noon, m, s).getTime()
}
