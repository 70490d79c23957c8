/*
 * Reads the marks, code and links of one line, cell or label into leaves. inlineLeaves first
 * collects the tokens (code, labelled links, bare links), then pairs the mark signs outside them,
 * and walks both together, giving each leaf the marks in force at its place. A label takes the
 * same path again with its link passed in. Each leaf's text is an unbroken slice of the source
 * from `raw` on, and the layout into plain text counts on that.
 */
import { openedHost } from '@/lib/links/links'
import {
  BOLD,
  CODE,
  type Draft,
  ITALIC,
  type RichLeaf,
  type RichLink,
  SPOILER,
  STRIKE,
  UNDERLINE,
} from './rich-doc'
import { stripLinkInvisibles } from './safety'
import { isWholeLink, linkSpans } from './spans'

type Span = { start: number; end: number }

/** A stretch that no mark can split; it gives its leaves for the marks around it. */
type Token = Span & { leaves: (marks: number) => Draft<RichLeaf>[] }

type Toggle = Span & { bit: number }

/** One line, cell or label, and where it stands in the source. */
export type Line = { text: string; raw: number }

const MARK_BITS: Record<string, number> = { '*': BOLD, _: ITALIC, '+': UNDERLINE, '~': STRIKE, '|': SPOILER }
const DOUBLED_SIGN = /\*\*|__|~~|\+\+|\|\|/
const MARK_RUNS = /\*+|_+|~+|\++|\|+/g
const LABELLED = /\[([^[\]\n]+)\]\(([^()\s]+)\)/g
/**
 * \w knows only ASCII, so letters and digits of other scripts are listed. A letter left out would
 * pass for punctuation and let a mark begin inside a word.
 */
const WORD = new RegExp(
  '[\\w\\u00C0-\\u024F\\u0370-\\u03FF\\u0400-\\u052F\\u0531-\\u058F\\u05D0-\\u05EA\\u0620-\\u064A\\u0660-\\u0669' +
    '\\u0671-\\u06D3\\u06F0-\\u06F9\\u0900-\\u0DFF\\u0E00-\\u0FFF\\u10A0-\\u10FF\\u3040-\\u30FF\\u3400-\\u9FFF\\uAC00-\\uD7AF]',
)

const isSpace = (char: string) => /\s/.test(char)
const isWord = (char: string) => WORD.test(char)
const isPunctuation = (char: string) => char !== '' && !isSpace(char) && !isWord(char)

const byStart = (a: Span, b: Span) => a.start - b.start

function codeTokens({ text, raw }: Line, link?: RichLink): Token[] {
  if (!text.includes('`')) return []
  const runs = Array.from(text.matchAll(/`+/g), ({ 0: run, index }) => ({ at: index, length: run.length }))
  const tokens: Token[] = []
  for (let open = 0; open < runs.length; open++) {
    const { at, length } = runs[open]!
    if (length !== 1 && length !== 3) continue
    let close = open + 1
    // Without a partner of equal length the content below becomes '' and the run stays text. In
    // '`a``b`' the double run doesn't match, so the code is 'a``b'.
    while (close < runs.length && runs[close]!.length !== length) close++
    const from = at + length
    const content = text.slice(from, runs[close]?.at ?? from)
    if (content.trim() === '') continue
    tokens.push({
      start: at,
      end: from + content.length + length,
      leaves: marks => [{ text: content, raw: raw + from, at: 0, marks: marks | CODE, link }],
    })
    // The closing run can't open code again. After a blank pair `open` stays put, so there the
    // second run may still open some.
    open = close
  }
  return tokens
}

/** The host to warn of, when the label looks like a link that leads elsewhere. */
function hiddenHost(label: string, target: string): string | undefined {
  const claimed = linkSpans(stripLinkInvisibles(label)).find(span => span.kind === 'link')
  const host = claimed && openedHost(target)
  return host && host !== openedHost(claimed.value) ? host : undefined
}

function labelledTokens({ text, raw }: Line, codes: readonly Span[], nextId: () => number): Token[] {
  if (!text.includes('](')) return []
  const tokens: Token[] = []
  let code = 0
  for (const { 0: whole, 1: label = '', 2: target = '', index: start } of text.matchAll(LABELLED)) {
    // Codes and matches both come in order, so one cursor serves all. A link that starts inside
    // code is left to the code; code inside a label starts later and doesn't count here.
    while (code < codes.length && codes[code]!.end <= start) code++
    const inCode = code < codes.length && codes[code]!.start <= start
    if (inCode || label.trim() === '' || !isWholeLink(target)) continue
    // Runs once the marks around the link are known, and only for tokens that survive the overlap
    // check, so dropped ones use up no id.
    const leaves = (marks: number) => {
      const value = stripLinkInvisibles(target)
      const link: Draft<RichLink> = { kind: 'link', value, named: true, id: nextId() }
      const shown = inlineLeaves({ text: label, raw: raw + start + 1 }, nextId, marks, link)
      // The label is judged as it will be shown, so mark signs within a host name don't keep it
      // from being recognised. The leaves already share `link`, so a host set now reaches them
      // all.
      const host = hiddenHost(shown.map(leaf => leaf.text).join(''), value)
      if (host) link.host = host
      return shown
    }
    tokens.push({ start, end: start + whole.length, leaves })
  }
  return tokens
}

/**
 * Spaces in place of the taken spans keep all offsets valid. The spans must be sorted by start;
 * one that lies within an earlier one, like code in a label, is already covered.
 */
function blanked(text: string, spans: readonly Span[]): string {
  let out = ''
  for (const { start, end } of spans) {
    if (end <= out.length) continue
    out += text.slice(out.length, start)
    out += ' '.repeat(end - out.length)
  }
  return out + text.slice(out.length)
}

function autoTokens({ text, raw }: Line, taken: readonly Span[], nextId: () => number): Token[] {
  return linkSpans(blanked(text, taken)).map(({ start, end, kind, value }) => ({
    start,
    end,
    leaves: marks => {
      const link = { kind, value, named: false, id: nextId() }
      return [{ text: text.slice(start, end), raw: raw + start, at: 0, marks, link }]
    },
  }))
}

/** In order and apart from each other: of two that overlap the first one stays. */
function tokensOf(line: Line, nextId: () => number, link?: RichLink): Token[] {
  const codes = codeTokens(line, link)
  // A label gets code but no links of its own, so links never nest.
  if (link) return codes
  const written = [...codes, ...labelledTokens(line, codes, nextId)].sort(byStart)
  if (written.length === 0) return autoTokens(line, written, nextId)
  let end = 0
  // Code inside a label also stands in this list and is dropped here, as the label reads it again
  // by itself.
  return [...written, ...autoTokens(line, written, nextId)].sort(byStart).filter(token => {
    if (token.start < end) return false
    end = token.end
    return true
  })
}

/** Marks work at word edges only; between equal signs, as in a row of stars, they are decoration. */
function edgesOf(before: string, after: string) {
  const framed =
    isPunctuation(before) && isPunctuation(after) && (before === after || (before === '>' && after === '<'))
  // In 'a**b' the sign does neither: the letter before keeps it from opening, the letter after
  // from closing.
  return {
    closes: !framed && before !== '' && !isSpace(before) && !isWord(after),
    opens: !framed && after !== '' && !isSpace(after) && !isWord(before),
  }
}

/** Both ends of every mark that has two, in order. */
function togglesOf(text: string, tokens: readonly Span[]): Toggle[] {
  if (!DOUBLED_SIGN.test(text)) return []
  const toggles: Toggle[] = []
  const open: { start: number; sign: string }[] = []
  const waiting: Record<string, number> = { '*': 0, _: 0, '+': 0, '~': 0, '|': 0 }
  let token = 0
  for (const { 0: run, index: start } of text.matchAll(MARK_RUNS)) {
    while (token < tokens.length && tokens[token]!.end <= start) token++
    // Only runs of exactly two are marks, so '***x***' stays as typed; signs inside a token belong
    // to the token.
    if (run.length !== 2 || (token < tokens.length && tokens[token]!.start <= start)) continue
    const sign = run[0]!
    const { closes, opens } = edgesOf(text.charAt(start - 1), text.charAt(start + 2))
    // A count above 0 means that such an opener is on the stack, so the popping below finds it.
    // Openers above it are given up: in '**a __b** c__' the '**' at 7 discards the '__' at 4, and
    // the last '__' has nothing to close.
    if (closes && waiting[sign]! > 0) {
      let opener = open.pop()!
      while (opener.sign !== sign) {
        waiting[opener.sign]!--
        opener = open.pop()!
      }
      waiting[sign]!--
      const bit = MARK_BITS[sign]!
      toggles.push({ start: opener.start, end: opener.start + 2, bit }, { start, end: start + 2, bit })
    } else if (opens) {
      open.push({ start, sign })
      waiting[sign]!++
    }
  }
  // Pairs are added as they close, inner ones before outer ones.
  return toggles.sort(byStart)
}

/** The runs of one line, cell or label; `link` is the one whose label it is. */
export function inlineLeaves(
  line: Line,
  nextId: () => number,
  marks = 0,
  link?: RichLink,
): Draft<RichLeaf>[] {
  const { text, raw } = line
  const tokens = tokensOf(line, nextId, link)
  const toggles = togglesOf(text, tokens)
  const leaves: Draft<RichLeaf>[] = []
  let now = marks
  let done = 0
  const addPlain = (end: number) => {
    if (end > done) leaves.push({ text: text.slice(done, end), raw: raw + done, at: 0, marks: now, link })
  }
  for (const piece of toggles.length > 0 ? [...tokens, ...toggles].sort(byStart) : tokens) {
    // The text so far is written before a toggle flips its bit, and `done` then skips the two
    // signs, so they end up in no leaf.
    addPlain(piece.start)
    if ('bit' in piece) now ^= piece.bit
    else for (const leaf of piece.leaves(now)) leaves.push(leaf)
    done = piece.end
  }
  addPlain(text.length)
  return leaves
}
