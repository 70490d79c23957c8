/*
 * Checks the turning of bots' texts into the app's own marks, with a table of inputs and exact
 * results for each mode and for no mode. A second test reads such a result back through
 * `plainText`, so that the writer and the reader of marks are held to the same rules.
 */
import { expect, it } from 'vitest'
import { plainText } from '../interface/src/lib/text/rich'
import { ownMarks } from './bot-marks'

const address = 'https://velmo.example/a'

// Each row is the mode, what the bot sends and what must come out. In the first, `&amp;amp;`
// becomes `&amp;`: entities are read once, not twice.
it.each([
  ['HTML', '<b>Bold</b>, <i>italic</i> &lt;3 &amp;amp;', '**Bold**, __italic__ <3 &amp;'],
  ['html', '<b>bold <i>both</i></b> <code>a_b</code>', '**bold** **__both__** `a_b`'],
  ['HTML', `<a href="${address}?a=1&amp;b=(2)">a <u>page</u></a>`, `[a page](${address}?a=1&b=%282%29)`],
  ['HTML', '<a href="other://user?id=7">Ann</a> 1 < 2 <br>> 0', 'Ann 1 < 2 > 0'],
  ['HTML', '<b>One\n two </b>\n<b>Wo</b>rd', '**One**\n **two** \nWord'],
  ['HTML', 'So:<pre><code class="language-js">a\nb</code></pre>Yes', 'So:\n```\na\nb\n```\nYes'],
  [
    'Markdown',
    `*Bold* _italic_ \`co*de\` [a page](${address})`,
    `**Bold** __italic__ \`co*de\` [a page](${address})`,
  ],
  ['Markdown', '2 * 3, snake\\_case', '2 * 3, snake_case'],
  [
    'MarkdownV2',
    '*1\\.5 kg* __under__ ~gone~ ||hidden|| _*both*_\\!',
    '**1.5 kg** under gone hidden **__both__**!',
  ],
  ['MarkdownV2', `[\\[PDF\\] *Report*](${address})`, `[PDF] ${address} [**Report**](${address})`],
  [undefined, '<b>*As it is*</b>', '<b>*As it is*</b>'],
])('%s: %s', (mode, given, wanted) => {
  expect(ownMarks(given, mode)).toBe(wanted)
})

it('leaves no sign of a mark to read', () => {
  // Joins marks to letters, signs and each other, where a mark that is written but not understood
  // would stay visible.
  const given =
    '<b>a</b><i>!</i> (<b>b</b>) <b>c</b>d <i>e</i><b>f</b> <b>!</b> "<i>g</i>" <code>h</code>i <b><a href="https://a.example/">j</a></b>k'
  expect(plainText(ownMarks(given, 'HTML'))).toBe('a! (b) cd ef ! "g" hi jk')
})
