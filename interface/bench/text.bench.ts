/*
 * Times the readers of message text on 1,000 ordinary messages and on long texts made to be hard
 * to parse. Each reader runs five times, with the number of the run added to the text, and the
 * fastest run counts. Ordinary messages give one row for parsing and one for previews; each hard
 * text gives a single row that adds up parsing, preview and the shortening of its links.
 */
import { performance } from 'node:perf_hooks'
import { parseRich, plainText } from '@/lib/text/rich'
import { shortLink } from '@/lib/text/short-link'
import { linkParts } from '@/lib/text/spans'

const SIZE = 100_000

/**
 * Repeats the piece past the size, then cuts: six characters need 16,667 repeats, which make
 * 100,002, cut to 100,000. The last piece may therefore be broken off.
 */
const fill = (piece: string, size = SIZE) => piece.repeat(Math.ceil(size / piece.length)).slice(0, size)

/**
 * Five kinds take turns, 200 of each. In the phone number `10 + (n % 90)` keeps two digits: 93
 * gives 13.
 */
const messages = Array.from(
  { length: 1000 },
  (_, n) =>
    [
      `Are we still on for ${n}? I'll be there at seven`,
      `Смотри **что** нашёл: https://example.com/a/${n}?utm_source=x, там про __это__ подробно`,
      `${n} ok`,
      `Call +7 999 123-45-${10 + (n % 90)} or write to @alice_${n}. It costs ${n} 500 ₽ #deal`,
      `> you said so ${n}\nNo, I said ||something else|| and \`npm run ${n}\``,
    ][n % 5]!,
)

/** One text may not freeze its readers, whatever it holds. */
const hostile: Record<string, string> = {
  'fences that never close': fill('```js\n'),
  'opening brackets': fill('['),
  'marks that don’t match': fill('**a ++a ~~a ', SIZE / 2) + fill('a__ a|| ', SIZE / 2),
  'a number that ends in a letter': `+${fill('1')}x`,
  'groups of digits': fill('8 (1 '),
  'rows of a wide table': `|a|\n${fill('-|', SIZE / 2)}\n${fill('|\n', SIZE / 2)}`,
  'small tables': fill('a|b\n-|-\n1|2\n\n'),
  'links and numbers': fill('a.ru 12345 '),
  'labels without a target': fill('[a](b '),
  'backticks of all lengths': fill('` a `` a ```` '),
  'a host of different letters': `[a.ru](https://${Array.from({ length: 20_000 }, (_, n) => String.fromCharCode(0x4e00 + n)).join('')})`,
  'labels of a domain': fill('a.'),
}

/** The best of a few runs, each with texts that no cache knows. */
function time(run: (fresh: string) => void): number {
  const runs = Array.from({ length: 5 }, (_, n) => {
    const start = performance.now()
    run(` ${n}`)
    return performance.now() - start
  })
  return Math.min(...runs)
}

export default async function measure() {
  const each = (read: (text: string) => void) =>
    time(fresh => {
      for (const text of messages) read(text + fresh)
    })
  // The space added for previews makes strings that the parsing row hasn't used.
  const rows = [
    { name: 'parse 1,000 ordinary messages', value: each(parseRich), unit: 'ms' },
    { name: '1,000 previews', value: each(text => plainText(`${text} `)), unit: 'ms' },
  ]
  for (const [name, text] of Object.entries(hostile)) {
    const value = time(fresh => {
      parseRich(text + fresh)
      plainText(text + fresh)
      for (const { kind, text: link } of linkParts(text)) if (kind === 'link') shortLink(link)
    })
    rows.push({ name: `100 kB of ${name}`, value, unit: 'ms' })
  }
  return rows
}
