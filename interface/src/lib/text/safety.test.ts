/*
 * Pins down how names are cleaned of direction controls and how hosts are brought to one
 * comparable form. The host cases include a generated comparison with the platform's own URL
 * parser.
 */
import { describe, expect, it } from 'vitest'
import { displayHost, hostToAscii, punycodeEncode } from './hosts'
import { cleanNamesInJson, isolate, stripLinkInvisibles } from './safety'

describe('names inside other text', () => {
  it('can’t turn the words around them', () => {
    // Controls inside the name are removed first, so the added pair U+2068 and U+2069 stays the
    // outermost and stays balanced.
    expect(isolate('a\u202Eb\u2066')).toBe('\u2068ab\u2069')
    expect(stripLinkInvisibles('ex\u200Bam\uFEFFple\u200E.com')).toBe('example.com')
  })

  // JSON.stringify leaves U+202E as a raw character, while the second answer spells it as a
  // six-character escape; the quick test before parsing has to notice both, with hex digits in
  // either case.
  it.each([
    ['raw', JSON.stringify([{ profiles: { display_name: 'a\u202Eb' }, body: 'c\u202Ed' }])],
    ['escaped', '[{"profiles":{"display_name":"a\\u202Eb"},"body":"c\\u202ed"}]'],
  ])('are cleaned in answers, texts are not (%s)', (_, json) => {
    expect(JSON.parse(cleanNamesInJson(json))).toEqual([
      { profiles: { display_name: 'ab' }, body: 'c\u202Ed' },
    ])
  })

  it('leave an answer alone that is clean or broken', () => {
    // The first comes back before any parsing, which would have dropped its spaces; the second
    // holds a control, fails to parse and is returned from the catch.
    for (const json of ['{ "title": "a" }', '{"title":"\u202E']) expect(cleanNamesInJson(json)).toBe(json)
  })
})

describe('hosts', () => {
  it.each([
    ['bücher', 'xn--bcher-kva'],
    ['BÜCHER', 'xn--bcher-kva'],
    ['пример。рф', 'xn--e1afmkfd.xn--p1ai'],
    [' exa\u200Bmple.com ', 'example.com'],
    ['[2001:DB8::1]', '[2001:db8::1]'],
  ])('%s compares as %s', (host, ascii) => expect(hostToAscii(host)).toBe(ascii))

  it('read as the browser reads them', () => {
    const letters = 'abcxyz019äöñéжщыяקשש中文字あい한글😀'
    // Split by code points, so that the emoji stays one character and no label gets half of it.
    const chars = Array.from(letters)
    // Labels are computed from the seed, one to nine characters long, so a failure repeats on the
    // next run.
    for (let seed = 1; seed < 3000; seed++) {
      const label = Array.from(
        { length: 1 + (seed % 9) },
        (_, i) => chars[(seed * (i + 7) * 31) % chars.length],
      )
      const url = URL.parse(`https://${label.join('')}.example`)
      if (url && Number.isNaN(Number(label.join('')))) {
        expect(displayHost(`${label.join('')}.example`)).toBe(url.hostname)
      }
    }
    expect(punycodeEncode('mañana')).toBe('maana-pta')
  })
})
