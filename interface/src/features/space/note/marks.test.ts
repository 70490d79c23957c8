/*
 * Tests how marks are read, drawn, changed and turned into other forms. For reading, fixed
 * examples are joined by a second, slow reader built from patterns, whose result for each
 * character has to agree with `spansOf` on random texts. For changing, `marked` describes a text
 * and its selection in one string, both for what goes in and for what should come out.
 */
import { describe, expect, it } from 'vitest'
import {
  chatOf,
  hasMarks,
  linkAt,
  type MarkSpan,
  normalizeUrl,
  plainOf,
  setLink,
  spansOf,
  toggleMark,
  unlink,
} from './marks'

/** "B" bold, "I" italic, "L" link, "m" for the signs of a mark. */
const show = ({ text, marker, bold, italic, link }: MarkSpan) =>
  `${marker ? 'm' : ''}${bold ? 'B' : ''}${italic ? 'I' : ''}${link ? 'L' : ''}:${text}`

const shown = (text: string) => spansOf(text).map(show)

/**
 * Fewer scripts than the parser knows, but enough for the letters used in the random texts.
 */
const WORD = '_A-Za-z0-9\\u00C0-\\u024F\\u0370-\\u052F'
/**
 * These three are sticky, so each is tried at one position only. Their order gives `kind`: 0 link,
 * 1 bold, 2 italic.
 */
const LINK = /\[([^\]\n]+)\]\(([^()\s]+)\)/y
const BOLD = /\*\*(?!\*)(?=\S)([^\n]+?)\*\*/y
const ITALIC = new RegExp(`(?<![${WORD}])_(?!_)(?=\\S)([^\\n]+?)_(?![${WORD}])`, 'y')

/** The styles of each character, found by patterns that read the text anew at each mark. */
function slowly(text: string, from = 0, to = text.length, style = ''): string[] {
  const styles: string[] = []
  for (let at = from; at < to; ) {
    const found = [LINK, BOLD, ITALIC].flatMap((pattern, kind) => {
      pattern.lastIndex = at
      const match = pattern.exec(text)
      // A mark that ends beyond the content it stands in doesn't count, like the `limit` of the
      // parser.
      return match && at + match[0].length <= to
        ? [{ kind, all: match[0].length, inner: match[1]!.length }]
        : []
    })[0]
    if (found) {
      const { kind, all, inner } = found
      const open = kind === 1 ? 2 : 1
      // The signs of a link don't carry its style, only its label does; the signs of bold and
      // italic carry their own.
      const own = kind === 0 ? style : style + 'BI'[kind - 1]
      const content = slowly(text, at + open, at + open + inner, kind === 0 ? `${style}L` : own)
      // What remains after the opening and the content is the closing part: "**a**" has 5
      // characters, 2 to open and 1 inside, which leaves 2.
      styles.push(...Array(open).fill(`m${own}`), ...content, ...Array(all - inner - open).fill(`m${own}`))
      at += all
    } else {
      // A run of stars that opens nothing is passed as a whole, so its last two aren't tried
      // again. The run may reach past `to`, hence the `Math.min`.
      const plain = /\*+|[\s\S]/y
      plain.lastIndex = at
      const { length } = plain.exec(text)![0]
      styles.push(...Array(Math.min(length, to - at)).fill(style))
      at += length
    }
  }
  return styles
}

/**
 * Nesting decides the order in `slowly`, as in "IB" for bold within italic, while `show` always
 * writes "BI".
 */
const sorted = (style: string) => [...style].sort().join('')

describe('marks of notes', () => {
  it.each([
    ['**a** b', ['mB:**', 'B:a', 'mB:**', ': b']],
    ['_**x**_', ['mI:_', 'mBI:**', 'BI:x', 'mBI:**', 'mI:_']],
    ['[_s_ ite](a.b)', ['m:[', 'mIL:_', 'IL:s', 'mIL:_', 'L: ite', 'm:](a.b)']],
    ['**[x](y)**', ['mB:**', 'mB:[', 'BL:x', 'mB:](y)', 'mB:**']],
    ['**a _b** c_', ['mB:**', 'B:a _b', 'mB:**', ': c_']],
    ['', [':']],
  ])('%s', (text, spans) => expect(shown(text)).toEqual(spans))

  it.each([
    ...['2_000_000', 'snake_case_name', '__word__', 'ё_я_', '** a**', '**a\nb**', '***a**', '_a\nb_', '****'],
    ...['[a](b c)', '[a]((b))', '[a]()', '[](b)', '[a\nb](c)'],
  ])('finds no marks in %j', text => {
    // One single span without any style, holding the whole text.
    expect(shown(text).join()).toBe(`:${text}`)
    expect(hasMarks(text)).toBe(false)
  })

  it('finds what the plain patterns find, in any jumble', () => {
    for (let round = 0; round < 3000; round++) {
      // Mostly signs and few letters, so that marks often overlap, nest or stay open.
      const signs = Array.from(
        { length: 24 },
        () => ['**', '*', '_', '[', '](', ')', ' ', '\n', 'a', 'б'][Math.floor(Math.random() * 10)],
      )
      const text = signs.join('')
      const spans = spansOf(text)
      // Spreads the style of a span over its characters, to compare with one entry for each.
      const styles = spans.flatMap(span => Array<string>(span.text.length).fill(show(span).split(':', 1)[0]!))
      expect(spans.map(span => span.text).join('')).toBe(text)
      // The texts differ on every run, so a failure has to show the one it happened with.
      expect(styles.map(sorted), JSON.stringify(text)).toEqual(slowly(text).map(sorted))
    }
  })

  // Pieces that open marks again and again without closing them properly, which is the worst case
  // for a reader that searches ahead.
  it.each(['[', '_a ', '(_a', '**a ', '[a](', '[a](b'])('reads a long text of %j at once', piece => {
    const start = performance.now()
    spansOf(piece.repeat(500_000 / piece.length))
    // Read again and again from the start, it would take minutes; a busy machine takes seconds.
    expect(performance.now() - start).toBeLessThan(10_000)
  })

  it('leaves the marks out, or turns them into those of a chat', () => {
    // Both marks end in a space, which has to move behind the closing sign for a chat. With
    // `false` the bold signs go and the italic ones stay.
    const text = 'see [docs](x.y) **now **_or _'
    expect(plainOf(text)).toBe('see docs now or ')
    expect(chatOf(text)).toBe('see [docs](x.y) **now** __or__ ')
    expect(chatOf(text, false)).toBe('see [docs](x.y) now __or__ ')
  })
})

/** A text whose selection stands between bars. */
function marked(drawn: string) {
  // "||" is a caret in an empty text, and "a||b" one at 1.
  const [before = '', inside = '', after = ''] = drawn.split('|')
  return {
    text: before + inside + after,
    selection: { start: before.length, end: before.length + inside.length },
  }
}

describe('changing the marks of notes', () => {
  it.each([
    ['|hello|', '**', '**|hello|**'],
    ['**|hello|**', '**', '|hello|'],
    ['|**hello**|', '**', '|hello|'],
    ['a||b', '**', 'a**||**b'],
    ['| hi |', '**', ' **|hi|** '],
    ['a|  |b', '_', 'a|  |b'],
    ['*|ab|**', '**', '***|ab|****'],
    ['**|hello|**', '_', '**_|hello|_**'],
  ] as const)('%s with %s', (before, mark, after) => {
    const { text, selection } = marked(before)
    expect(toggleMark(text, selection, mark)).toEqual(marked(after))
    // A selection drawn backwards, with its end before its start, gives the same result.
    expect(toggleMark(text, { start: selection.end, end: selection.start }, mark)).toEqual(marked(after))
  })

  it('keeps a selection within the text', () => {
    // 9 becomes 2 and -3 becomes 0, and then the two are put in order.
    expect(toggleMark('ab', { start: 9, end: -3 }, '_')).toEqual(marked('_|ab|_'))
  })

  // A caret right before a link touches it, one right behind it doesn't.
  it.each([
    ['a ||[b](c)', true],
    ['a [|b](c)|', true],
    ['a [b](c)||', false],
    ['a|| [b](c)', false],
    ['|a |[b](c)', true],
    ['**a [b||](c)**', true],
  ])('%s touches a link: %s', (drawn, touches) => {
    const { text, selection } = marked(drawn)
    const start = text.indexOf('[')
    // "[b](c)" has six characters.
    expect(linkAt(text, selection)).toEqual(touches ? { start, end: start + 6 } : null)
  })

  it('leaves the label of a link that is taken away', () => {
    expect(unlink('a [bc](d) e', { start: 2, end: 9 })).toEqual(marked('a |bc| e'))
  })

  it.each([
    ['||', 'https://a.b/c', '[a.b/c](https://a.b/c)||'],
    ['| [x]\ny |', 'https://a.b', ' [[x  y](https://a.b)||\u0020'],
    ['a| \n|b', 'mailto:x@y.z', 'a[mailto:x@y.z](mailto:x@y.z)||b'],
    ['||', 'https://a.b/c[1]', '[a.b/c 1](https://a.b/c[1])||'],
  ])('sets a link at %j', (before, url, after) => {
    const { text, selection } = marked(before)
    const linked = setLink(text, selection, url)
    expect(linked).toEqual(marked(after))
    // Reading the result back shows that the label and address written really form a link.
    expect(spansOf(linked.text).some(span => span.link === url)).toBe(true)
  })

  // Spaces and round brackets can't stand in the target of a link, so they are taken out. The last
  // address has 2001 characters and is refused.
  it.each([
    ['mailto:a@b.c', 'mailto:a@b.c'],
    ['HTTPS://a', 'HTTPS://a'],
    [' a.b/x (y) ', 'https://a.b/xy'],
    ['ftp://a.b', null],
    ['javascript:alert(1.5)', null],
    ['a.b:80', null],
    ['word', null],
    [' ()', null],
    [`a.${'b'.repeat(1999)}`, null],
  ])('an address from %j', (raw, url) => expect(normalizeUrl(raw)).toBe(url))
})
