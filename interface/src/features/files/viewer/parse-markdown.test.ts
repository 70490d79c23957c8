/*
 * Checks both steps of reading Markdown: text into blocks, then a block's text into marks. Each
 * result is flattened into short strings, so that a case is one line of input and its expected
 * output. The last group guards the running time on long input full of openings that never close.
 */
import { expect, it } from 'vitest'
import { inlineMarks, parseMarkdown } from './parse-markdown'

/** A block in one line: its kind, what belongs to that, and its text. */
const inShort = (source: string) =>
  parseMarkdown(source).map(block => {
    const { kind, ...rest } = block
    // The values come in the order in which the parser writes the properties, so `{ kind, level,
    // text }` gives `heading | 1 | Title`. Reordering them in the parser breaks these
    // expectations.
    return [kind, ...Object.values(rest)].join(' | ')
  })

it.each([
  ['one\ntwo\r\n\r\nthree', ['paragraph | one two', 'paragraph | three']],
  [
    '# Title ##\n## C#\n ## no\n####### no',
    ['heading | 1 | Title', 'heading | 2 | C', 'paragraph | ## no ####### no'],
  ],
  ['- - -\nabove\n---\n***\n-*-', ['rule', 'paragraph | above', 'rule', 'rule', 'paragraph | -*-']],
  [
    '3) three\n  - [x] done\n\t\t\t\t\t\t* deep\n+ [ ] open',
    ['item | 3. | three | 0', 'item | ☑ | done | 1', 'item | • | deep | 4', 'item | ☐ | open | 0'],
  ],
  ['> one\n\n>> two\ntext', ['quote | one\n> two', 'paragraph | text']],
  ['| a | b |\n |--|--| \n', ['code | | a | b |\n|--|--|']],
  ['a\n```js\n# x\n~~~\n``` end\nb', ['paragraph | a', 'code | # x\n~~~', 'paragraph | b']],
  ['~~~\nopen\n', ['code | open\n']],
  ['', []],
])('reads %j', (source, blocks) => expect(inShort(source)).toEqual(blocks))

// Plain text stands without a kind; marks have theirs in front, and a link has its target last.
it.each([
  ['a **b** and *c* `d*`', 'a |bold:b| and |italic:c| |code:d*'],
  ['**a *b* c** __d__', 'bold:a *b* c| |bold:d'],
  ['snake_case_name, 2 * 3 * 4', 'snake|italic:case|name, 2 * 3 * 4'],
  ['[x](./a.md) [y](a b) [](c) [z] (d)', 'link:x:./a.md| [y](a b) [](c) [z] (d)'],
  ['**a\nb** [c\nd](e) `f`', '**a\nb** [c\nd](e) |code:f'],
  ['`` ***', '`` |italic:*'],
])('finds the marks in %j', (source, marks) =>
  expect(
    inlineMarks(source)
      .map(({ kind, ...rest }) => [...(kind === 'plain' ? [] : [kind]), ...Object.values(rest)].join(':'))
      .join('|'),
  ).toBe(marks),
)

it.each(['[', '[a](', '**a ', '*a _', '`` ', '#', ' ', '> ', '- [', '|', '__'])(
  'reads a long text of %j at once',
  sign => {
    // Each sign makes a text of 300,000 letters. Reading on to the end from every opening would
    // take billions of steps, far beyond the limit below; one pass stays well under it.
    const source = sign.repeat(300_000 / sign.length)
    const start = performance.now()
    for (const block of parseMarkdown(source)) if ('text' in block) inlineMarks(block.text)
    expect(performance.now() - start).toBeLessThan(10_000)
  },
)
