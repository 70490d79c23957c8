import { config } from '@/lib/config'
import { stripLinkInvisibles } from './safety'

export type SpanKind = 'link' | 'mention' | 'tag' | 'phone' | 'number'

/** A part of a text that can be pressed; `end` is exclusive. */
export type LinkSpan = Readonly<{ start: number; end: number; kind: SpanKind; value: string }>

export type LinkPart = Readonly<{ text: string; kind: 'text' | SpanKind; value?: string }>

const TOP_DOMAINS =
  'com|ru|kz|me|org|net|io|app|dev|info|biz|co|uk|de|fr|it|es|us|ca|jp|cn|in|tv|online|site|store|shop|pro|xyz|' +
  'su|by|ua|uz|kg|am|ge|az|eu|fm|gg|ly|to|cc|ai|link|club|tech|cloud|blog|page|tr|pl|cz|nl|se|fi|il|ae'
const IN_LINK = '[^\\s<>"\'`|]'
const PREFIXED = `(?:https?://|www\\.|${config.webHost.replaceAll('.', '\\.')}/)${IN_LINK}+`
const BARE = `(?:[a-z\\d](?:[a-z\\d-]*[a-z\\d])?\\.)+(?:${TOP_DOMAINS})(?![a-z\\d-])(?:[/?#]${IN_LINK}*)?`

// In Uzbek a quotation mark stands for a letter sign behind o and g, as in to’g’ri; elsewhere it ends the word. Persian
// words have half-spaces.
const IN_TAG = "[\\p{L}\\p{M}\\p{Nd}_]|(?<=[og])['‘’](?=\\p{L}{2}|g['‘’]\\p{L})|\\u200C(?=\\p{L})"

const WRITTEN = new RegExp(
  `(?<!\\w)@[a-z]\\w{3,19}|#[\\p{L}\\p{Nd}_](?:${IN_TAG})*|${PREFIXED}|(?<![@\\w.-])${BARE}`,
  'giu',
)
const WHOLE_LINK = new RegExp(`^(?:${PREFIXED}|${BARE})$`, 'i')
const DOUBLED_MARKS = ['**', '__', '~~', '++']
const TRAILING = '.,;:!?)'

// No digit, letter or joint of a longer number may touch a phone or a number.
const BEFORE = '(?<![\\w\\u0400-\\u04FF.,:/@#+\\-–—])'
const TOUCHES = '[\\w\\u0400-\\u04FF]|[.,:/\\-–—]\\d'
const TOUCHED = new RegExp(`^(?:${TOUCHES})`)
// Nothing may follow the last group: a test there makes the search take exponential time.
const PHONE = new RegExp(`${BEFORE}(?:\\+\\d|8)(?:[ \\u00A0-]?\\(?\\d+\\)?)+`, 'g')
const CARD = new RegExp(`${BEFORE}\\d{4}(?:[ \\u00A0-]\\d{4}){2,4}(?!${TOUCHES})`, 'g')
const AMOUNT = new RegExp(`${BEFORE}\\d+(?:[ \\u00A0\\u202F]\\d{3})*(?:[.,]\\d{1,2})?(?!${TOUCHES})`, 'g')
const YEAR = /^(?:19|20)\d\d$/
const PHONE_JOINTS = ' \u00A0-('

/** How much of a found link belongs to it: not the sentence's punctuation, but a bracket that it opened. */
function linkEnd(text: string, start: number, end: number): number {
  let open = 0
  let closed = start
  for (let at = start; at < end; at++) {
    if (text[at] === '(') open++
    else if (text[at] === ')' && open > 0) {
      open--
      closed = at + 1
    }
  }
  let last = end
  while (last > closed && TRAILING.includes(text[last - 1]!)) last--
  return last
}

function writtenSpans(text: string): LinkSpan[] {
  const spans: LinkSpan[] = []
  WRITTEN.lastIndex = 0
  for (let found = WRITTEN.exec(text); found; found = WRITTEN.exec(text)) {
    const start = found.index
    let end = WRITTEN.lastIndex
    const sign = text[start]
    if (sign === '@' || sign === '#') {
      spans.push({ start, end, kind: sign === '@' ? 'mention' : 'tag', value: found[0] })
      continue
    }
    const marks = text.slice(end - 2, end)
    if (end - start > 2 && DOUBLED_MARKS.includes(marks) && text.startsWith(marks, start - 2)) {
      end -= 2
      WRITTEN.lastIndex = end
    }
    end = linkEnd(text, start, end)
    spans.push({ start, end, kind: 'link', value: stripLinkInvisibles(text.slice(start, end)) })
  }
  return spans
}

/** Where the phone in a run of digits and joints ends: groups are given up from the right until it fits. */
function phoneEnd(text: string, start: number, run: string): number | null {
  const bracket = run.indexOf('(')
  let digits = run.replace(/\D/g, '').length
  let length = run.length
  while (length > 1) {
    const last = run[length - 1]!
    const loose = last === ')' ? bracket < 0 || bracket >= length : PHONE_JOINTS.includes(last)
    if (loose) {
      length--
      continue
    }
    const fits = run.startsWith('+') ? digits >= 10 && digits <= 15 : digits === 11
    const end = start + length
    if (fits && !TOUCHED.test(text.slice(end, end + 2))) return end
    while (length > 0 && !PHONE_JOINTS.includes(run[length - 1]!)) {
      length--
      if (/\d/.test(run[length]!)) digits--
    }
  }
  return null
}

function phoneSpans(text: string): LinkSpan[] {
  const spans: LinkSpan[] = []
  for (const { 0: run, index: start } of text.matchAll(PHONE)) {
    const end = phoneEnd(text, start, run)
    if (end) spans.push({ start, end, kind: 'phone', value: text.slice(start, end).replace(/[^\d+]/g, '') })
  }
  return spans
}

function numberSpans(text: string, pattern: RegExp): LinkSpan[] {
  const spans: LinkSpan[] = []
  for (const { 0: written, index: start } of text.matchAll(pattern)) {
    const value = written.replace(/[^\d.,]/g, '')
    if (YEAR.test(written) || value.split(/[.,]/, 1)[0]!.length < 4) continue
    spans.push({ start, end: start + written.length, kind: 'number', value })
  }
  return spans
}

/** Both lists in order; of the later finds only those that touch no earlier one. */
function joined(taken: LinkSpan[], found: LinkSpan[]): LinkSpan[] {
  let at = 0
  const free = found.filter(({ start, end }) => {
    while (at < taken.length && taken[at]!.end <= start) at++
    return at === taken.length || taken[at]!.start >= end
  })
  return free.length > 0 ? [...taken, ...free].sort((a, b) => a.start - b.start) : taken
}

/** Links, mentions, tags, phones and long numbers, in order and apart from each other. */
export function linkSpans(text: string): readonly LinkSpan[] {
  const written = writtenSpans(text)
  if (!/\d/.test(text)) return written
  const withPhones = joined(written, phoneSpans(text))
  const withCards = joined(withPhones, numberSpans(text, CARD))
  return joined(withCards, numberSpans(text, AMOUNT))
}

/** The text cut at its spans; a link's part loses its invisible characters. */
export function linkParts(text: string): readonly LinkPart[] {
  const parts: LinkPart[] = []
  let done = 0
  for (const { start, end, kind, value } of linkSpans(text)) {
    if (start > done) parts.push({ text: text.slice(done, start), kind: 'text' })
    const counted = kind === 'phone' || kind === 'number'
    parts.push(counted ? { text: text.slice(start, end), kind, value } : { text: value, kind })
    done = end
  }
  if (done < text.length || parts.length === 0) parts.push({ text: text.slice(done), kind: 'text' })
  return parts
}

/** Whether the text is one web link and nothing else. */
export const isWholeLink = (text: string) => WHOLE_LINK.test(text)
