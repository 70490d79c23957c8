/*
 * Checks the rich text reader from outside. Small texts go through parseRich and come back as
 * short strings of marks, link and words, which the tables of cases compare; plain text, offsets,
 * first links and the room for the time are checked through their own functions. The last part
 * tests the cache of records and then draws 20,000 texts to see that their plain text leads back
 * to the source. All tests share the cache in rich.ts, and the one on eviction fills it completely
 * by itself.
 */
import { describe, expect, it } from 'vitest'
import { firstLinkOf, parseRich, plainText, quotePlain, rawAt, timeFitsInline } from './rich'
import { BOLD, CODE, ITALIC, type RichDoc, type RichLeaf, SPOILER, STRIKE, UNDERLINE } from './rich-doc'

/**
 * The order here is the order of letters in an expectation: bold within a spoiler reads 'bh',
 * never 'hb'.
 */
const SIGNS = { b: BOLD, i: ITALIC, u: UNDERLINE, s: STRIKE, c: CODE, h: SPOILER }

const shown = ({ text, marks, link }: RichLeaf) => {
  const signs = Object.entries(SIGNS).filter(([, bit]) => marks & bit)
  return `${signs.map(([sign]) => sign).join('')}${link ? `<${link.value}>` : ''}:${text}`
}

/** Each run as its marks, its link and its text. */
const runs = (text: string) =>
  parseRich(text).blocks.map(block => {
    if (block.kind === 'code') return { [block.lang || 'code']: block.text }
    if (block.kind === 'table') return block.rows.map(row => row.map(cell => cell.map(shown).join(' ')))
    const leaves = block.leaves.map(shown)
    return block.kind === 'quote' ? { quote: leaves } : leaves
  })

/**
 * Freezes a record all the way down. Modules run in strict mode, so a later write to it throws and
 * fails the test.
 */
const frozen = <T>(value: T): T => {
  if (value && typeof value === 'object' && !Object.isFrozen(value))
    Object.values(Object.freeze(value)).forEach(frozen)
  return value
}

describe('marks', () => {
  // In the row '(**a**) !**!**! *|**a**|*' the brackets and single bars differ from the letter on
  // the other side, so the marks work; between two '!' they stay as typed.
  it.each([
    ['**bold** and __it__', ['b:bold', ':and', 'i:it']],
    ['a**b**c ***x*** **x', [':a**b**c ***x*** **x']],
    ['**a __b** c__', ['b:a __b', ': c__']],
    ['||a **b** ~~c~~|| ++d++', ['h:a ', 'bh:b', 'h: ', 'sh:c', ': ', 'u:d']],
    ['`a` ``b`` ` ` x ```y``` z', ['c:a', ': ``b`` ` ` x ', 'c:y', ': z']],
    ['`**x**` `a.ru`', ['c:**x**', ': ', 'c:a.ru']],
    ['**https://a.ru** #x', ['b<https://a.ru>:https://a.ru', ': ', '<#x>:#x']],
    ['(**a**) !**!**! *|**a**|*', [':(', 'b:a', ':) !**!**! *|', 'b:a', ':|*']],
    ['**[a `b` ++c++](a.ru)**', ['b<a.ru>:a ', 'bc<a.ru>:b', 'b<a.ru>: ', 'bu<a.ru>:c']],
    ['[a](b) `[a](a.ru)` [ ](a.ru)', [':[a](b) ', 'c:[a](a.ru)', ': [ ](', '<a.ru>:a.ru', ':)']],
  ])('%s', (text, leaves) => {
    // The first row writes ':and' without its spaces, which are put back here. Each text is one
    // paragraph, hence the single outer element.
    expect(runs(text)).toEqual([leaves.map(leaf => (leaf === ':and' ? ': and ' : leaf))])
  })

  // Each line is read by its own inlineLeaves call, so an opener on one line never meets a closer
  // on the next.
  it('end with their line', () => {
    expect(runs('**bold\nstill** `x`')).toEqual([[':**bold', ':\n', ':still** ', 'c:x']])
  })
})

describe('blocks', () => {
  it.each([
    ['```js\nlet a\n```', [{ js: 'let a' }]],
    ['```my code\nlet a\r\n```', [{ code: 'my code\nlet a' }]],
    ['```one``` tail', [{ code: 'one' }, [': tail']]],
    ['```\nnever closed', [[':```', ':\n', ':never closed']]],
    ['```\n \n```', [[':```', ':\n', ': ', ':\n', ':```']]],
    ['\na\n\n```\nb```\n\nc\n', [[':', ':\n', ':a'], { code: 'b' }, [':c', ':\n']]],
    ['> a\r\n>\r\n> > b\n>c', [{ quote: [':a\r', ':\n', ':\r', ':\n', ':> b'] }, [':>c']]],
    [
      '| a | b |\n|:-|-:|\n| **1** | `2|3` | 4 |\n||x||\nend',
      [
        [
          [':a', ':b'],
          ['b:1', 'c:2|3'],
          ['h:x', ''],
        ],
        [':end'],
      ],
    ],
    ['a | b\n---', [[':a | b', ':\n', ':---']]],
    ['Hello\n**1**\nשלום\nbye', [[':Hello', ':\n', 'b:1'], [':שלום'], [':bye']]],
  ])('%j', (text, blocks) => {
    // An empty line gives no leaf, yet the cases above write it as ':' to show where it is.
    // Cutting that entry out of both sides makes them comparable.
    const tidy = (list: unknown) => JSON.stringify(list).replaceAll('":",', '')
    expect(tidy(runs(text))).toBe(tidy(blocks))
  })

  it('align a table’s columns and read it in its own direction', () => {
    const [table] = parseRich('אב | b | c | d\n:-|-:|:-:|-').blocks
    expect(table).toMatchObject({ align: ['left', 'right', 'center', null], dir: 'rtl' })
  })

  it('keep all words of a table that would be too large to draw', () => {
    // 1001 columns by 901 rows, header included, ask for 901,901 cells, so the text stays one
    // plain paragraph.
    const rows = `a|b\n${'-|'.repeat(1000)}-\n${'|\n'.repeat(900)}end`
    expect(parseRich(rows)).toMatchObject({ plain: rows, rich: false })
    const tables = (text: string) => parseRich(text).blocks.filter(block => block.kind === 'table').length
    // With the header, 990 rows make 991 * 2 = 1982 cells, just under the limit of 2000; 1000 rows
    // make 2002.
    expect(tables(`a|b\n-|-\n${'1|2\n'.repeat(990)}`)).toBe(1)
    expect(tables(`a|b\n-|-\n${'1|2\n'.repeat(1000)}`)).toBe(0)
    // Each of these would pass alone: 100 characters ask for 600 cells.
    expect(tables(`a|\n${'-|'.repeat(25)}\n${'|\n'.repeat(23)}\n`.repeat(20))).toBe(3)
  })
})

describe('a labelled link', () => {
  // The first leaf is enough, since all leaves of a label share one link record.
  const warning = (label: string, target: string) =>
    parseRich(`[${label}](${target})`).blocks.flatMap(block => ('leaves' in block ? block.leaves : []))[0]
      ?.link?.host

  // What stands before '@' is user information and not the host, unless a slash or backslash has
  // ended the host first. One target spells its host with a letter that only looks like a Latin
  // 'a', so its encoded form is expected.
  it.each([
    ['https://example.com/a', undefined],
    ['HTTPS://WWW.EXAMPLE.COM', undefined],
    ['https://me:pw@example.com:8443/', undefined],
    ['https:///example.com', undefined],
    ['https://example.com\\@evil.example', undefined],
    ['example.com?x=evil.example', undefined],
    ['https://example.com:x@evil.example/', 'evil.example'],
    ['https://example.com@Evil.Example', 'evil.example'],
    ['https:///evil.example', 'evil.example'],
    ['https://evil.example\\@example.com', 'evil.example'],
    ['https://evil.example:80#example.com', 'evil.example'],
    ['https://exаmple.com', 'xn--exmple-4nf.com'],
    ['www.example.com.evil.ru', 'example.com.evil.ru'],
  ])('that says example.com over %s warns of %s', (target, host) => {
    expect(warning('example.com', target)).toBe(host)
    // The name is split over two leaves here and holds an invisible character in the next case;
    // neither may change the answer. The last label names no host, so there is nothing to
    // contradict.
    expect(warning('go to example.**com**', target)).toBe(host)
    expect(warning('exam\u200Bple.com', target)).toBe(host)
    expect(warning('here', target)).toBeUndefined()
  })
})

describe('plain text', () => {
  it('hides what is hidden, also in quotes of it', () => {
    const text = 'x ||secret **word**|| y\n\n```js\na||b||\n```'
    expect(plainText(text)).toBe('x ▒▒▒ y\na||b||')
    // A quote found in the source is masked by its place there, though the fragment itself has no
    // spoiler signs.
    expect(quotePlain('secret', text)).toBe('▒▒▒')
    expect(quotePlain('word**|| y', text)).toBe('▒▒▒ y')
    // This quote isn't in the source, so it is read as a text of its own and its own marks count.
    expect(quotePlain('||other|| __text__ ', text)).toBe('▒▒▒ text')
    expect(plainText(undefined)).toBe('')
  })

  it('leads back to the source', () => {
    const doc = parseRich('**bold** and __it__')
    expect(doc.plain).toBe('bold and it')
    // The words stand at 2 to 5, 8 to 12 and 15 to 16 in the source, so offset 4 leads to 8 and 9
    // to 15. Offsets outside are clamped to the first and last unit.
    expect([-1, 0, 4, 9, 99].map(offset => rawAt(doc, offset))).toEqual([2, 2, 8, 15, 16])
    // A text without markup has an empty map, and there the offset comes back unclamped.
    expect(rawAt(parseRich('hello'), 7)).toBe(7)
  })

  it('gives the first link that a reader sees', () => {
    // The link in the spoiler and the one in code are passed over, so the labelled one wins.
    expect(firstLinkOf('||a.ru|| `b.ru` [x](c.ru) https://d.ru')).toBe('https://c.ru')
    expect(firstLinkOf('go to HTTP://d.ru now')).toBe('HTTP://d.ru')
    expect(firstLinkOf('||a.ru||')).toBeNull()
  })

  it('has room for the time only behind words in the bubble’s direction', () => {
    // '1' has no direction and takes the bubble's. The last two fail because a quote or code comes
    // last.
    const texts = ['hi', '1', 'שלום', 'a\n> b', 'a\n```\nb\n```']
    expect(texts.map(text => timeFitsInline(text, 'ltr'))).toEqual([true, true, false, false, false])
  })
})

describe('records', () => {
  it('are shared, and the least recently used goes first', () => {
    const first = parseRich('**first**')
    const second = parseRich('**second**')
    // With the two above this makes 600 records, the most the cache holds. Asking for the first
    // again moves it to the end, so one more text pushes out the second.
    for (let n = 0; n < 598; n++) parseRich(`**${n}**`)
    expect(parseRich('**first**')).toBe(first)
    parseRich('one more')
    expect(parseRich('**first**')).toBe(first)
    expect(parseRich('**second**')).not.toBe(second)
  })

  // Single spaces divide the list, so the phone number falls into three pieces, and '\n' is drawn
  // more often for being listed twice.
  const pieces = (
    '** __ ~~ ++ || ` ``` ``` > | - : # [ ]( ) \n \n \r\n |-|-|\n a.ru https:// www. @alice example.com/_(x) ' +
    '**a** ||b|| [a.ru](b.ru) +7 999 123-45-67 слово שלום مرحبا 😀 👩‍👩‍👧 İ 12345 ( , . x * _ ` | > / @ #'
  ).split(' ')

  /** Every unit of the plain text is a separator or stands at its place in the source. */
  function expectTrue(text: string, { plain, map, blocks }: RichDoc) {
    // An empty map means that plain text and source are the same or that nothing is shown, as for
    // a lone '>'.
    if (map.length === 0) return expect(['', text]).toContain(plain)
    expect(map.length).toBe(plain.length)
    const own = new Set<number>()
    const add = (at: number, run: string) =>
      Array.from({ length: run.length }, (_, unit) => own.add(at + unit))
    for (const block of blocks) {
      if (block.kind === 'code') add(block.at, block.text)
      else
        for (const leaf of block.kind === 'table' ? block.rows.flat(2) : block.leaves) add(leaf.at, leaf.text)
    }
    for (let at = 0; at < plain.length; at++) {
      // A unit that belongs to a leaf or to code must equal the source character it maps to; any
      // other must come from a separator.
      if (own.has(at) ? plain[at] !== text[map[at]!] : !' |\n'.includes(plain[at]!)) {
        expect.fail(`unit ${at} of ${JSON.stringify(text)}`)
      }
    }
  }

  it('lead back to the source from every text, and nobody changes them', () => {
    // A fixed seed draws the same texts in every run, so a failure can be repeated.
    let seed = 7
    const random = (limit: number) => {
      seed = (seed * 48271) % 2147483647
      return seed % limit
    }
    for (let n = 0; n < 20_000; n++) {
      // At 0 the pieces of this text all touch, which brings signs and words together without a
      // gap.
      const spaces = random(3)
      const parts = Array.from(
        { length: 1 + random(25) },
        () => pieces[random(pieces.length)] + ' '.repeat(random(1 + spaces)),
      )
      const text = parts.join('')
      // Freezing comes first because the calls below get this same record from the cache; they
      // have no expectations and only must not throw.
      expectTrue(text, frozen(parseRich(text)))
      plainText(text)
      quotePlain(text.slice(random(text.length)), text)
      firstLinkOf(text)
    }
  })
})
