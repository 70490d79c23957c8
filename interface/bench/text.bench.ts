import { performance } from 'node:perf_hooks'
import { parseRich, plainText } from '@/lib/text/rich'
import { linkParts } from '@/lib/text/spans'

const SIZE = 100_000

const fill = (piece: string, size = SIZE) => piece.repeat(Math.ceil(size / piece.length)).slice(0, size)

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
  'labels of a domain': fill('a.'),
}

function time(run: () => void): number {
  const start = performance.now()
  run()
  return performance.now() - start
}

export default async function measure() {
  const rows = [
    { name: 'parse 1,000 ordinary messages', value: time(() => messages.forEach(parseRich)), unit: 'ms' },
    { name: '1,000 previews of them', value: time(() => messages.forEach(plainText)), unit: 'ms' },
  ]
  for (const [name, text] of Object.entries(hostile)) {
    const value = time(() => {
      parseRich(text)
      plainText(text)
      linkParts(text)
    })
    rows.push({ name: `100 kB of ${name}`, value, unit: 'ms' })
  }
  return rows
}
