/*
 * Fixes what counts as a link, mention, tag, phone or number, and how a text is cut into parts
 * around them. The table compares the kind and the normalised value of the spans, in text order;
 * positions are checked indirectly, through the parts.
 */
import { describe, expect, it } from 'vitest'
import { isWholeLink, linkParts, linkSpans } from './spans'

const found = (text: string) => linkSpans(text).map(({ kind, value }) => `${kind} ${value}`)

describe('what can be pressed in a text', () => {
  it.each<[string, string[]]>([
    ['(@alice_01)', ['mention @alice_01']],
    ['alice@mail.example, @abc', []],
    ['#tag, #тег, abc#x', ['tag #tag', 'tag #тег', 'tag #x']],
    ['#Türkiye, #été_2024! #Größe #São', ['tag #Türkiye', 'tag #été_2024', 'tag #Größe', 'tag #São']],
    ['#Қазақстан #Өмүр #Ҳаёт', ['tag #Қазақстан', 'tag #Өмүр', 'tag #Ҳаёт']],
    ['#مَرحبا #کتاب‌ها #۱۴۰۳', ['tag #مَرحبا', 'tag #کتاب‌ها', 'tag #۱۴۰۳']],
    ['#O’zbekiston #Oʻzbekiston #Velmo’s', ['tag #O’zbekiston', 'tag #Oʻzbekiston', 'tag #Velmo']],
    ["#To’g’ri #o‘g‘il #O'zbekiston '#go'", ['tag #To’g’ri', 'tag #o‘g‘il', "tag #O'zbekiston", 'tag #go']],
    ['#️⃣ #! C# #e\u0301te', ['tag #e\u0301te']],
    ['see example.com.', ['link example.com']],
    ['readme.md', []],
    ['Sub-domain.Example.ru/x?a=1', ['link Sub-domain.Example.ru/x?a=1']],
    ['velmo.example/u/alice', ['link velmo.example/u/alice']],
    ['**https://example.com**', ['link https://example.com']],
    ['(see example.com/a)', ['link example.com/a']],
    ['(en.example.org/wiki/Alien_(film)).', ['link en.example.org/wiki/Alien_(film)']],
    ['https://exa\u200Bmple.com', ['link https://example.com']],
    ['+7 999 123-45-67', ['phone +79991234567']],
    ['8 (999) 123-45-67.', ['phone 89991234567']],
    ['89991234567 (5)', ['phone 89991234567']],
    ['+7 999', []],
    ['4276 1234 5678 9012', ['number 4276123456789012']],
    ['1 234 567,89', ['number 1234567,89']],
    ['2024, 123, 1500руб, 1500-5', []],
    ['2024.5 and 3000', ['number 2024.5', 'number 3000']],
    ['a.ru/89991234567 3000 b.ru', ['link a.ru/89991234567', 'number 3000', 'link b.ru']],
  ])('%s', (text, spans) => expect(found(text)).toEqual(spans))

  it('gives the text back in parts', () => {
    // Even an empty text gives one part, so callers can count on a non-empty list.
    expect(linkParts('')).toEqual([{ text: '', kind: 'text' }])
    // A phone keeps its spelling in `text` and its bare digits in `value`; a mention has no
    // `value`.
    expect(linkParts('Call +7 999 123-45-67 or @alice')).toEqual([
      { text: 'Call ', kind: 'text' },
      { text: '+7 999 123-45-67', kind: 'phone', value: '+79991234567' },
      { text: ' or ', kind: 'text' },
      { text: '@alice', kind: 'mention' },
    ])
  })

  it('knows a whole link', () => {
    expect(['http://x.example', 'Example.com', 'go to x.ru', 'a.ru b'].map(isWholeLink)).toEqual([
      true,
      true,
      false,
      false,
    ])
  })
})
