/*
 * Renders each string in `texts` twice, as somebody else's bubble and as one's own, to show how
 * the markup looks in both colourings. Above them an editor sends its text through the same
 * bubble, so typed markup can be seen at once. The bar and the keyboard both end in `format`,
 * which rewrites the text and puts the selection back. Links, tags and mentions are only logged to
 * the console.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { applyFormat, type FormatKind, formatForKey } from '@/lib/text/format'
import { FormatBar } from '@/ui/composer/FormatBar'
import { RichText, richTimeFits } from '@/ui/text/RichText'
import { Lane } from './parts/Lane'
import css from './texts.module.css'

export const title = 'Texts and their markup'

const wide = 'const answer = await request("https://example.com/api/v1/messages?limit=100&before=2026-01-01")'

/**
 * The strings are also the React keys of the pairs, so no two may be equal. One that starts with
 * 'Search' is drawn with 'search' highlighted. Closed, unclosed, nested and empty marks are mixed
 * on purpose with right-to-left lines, tables and words without a break.
 */
const texts = [
  'ok',
  '👍',
  'See you at seven, by the old bridge. I will bring the map, and you bring something to eat.',
  '**bold** __italic__ ++underlined++ ~~struck~~ `code` ||hidden||',
  '**bold with __italic__ and ~~struck ++underlined++~~ inside** and ~~++both lines++~~',
  'In the mi**dd**le of a word, ***three*** and **never closed stay as they are',
  'Links: https://www.example.com/a/?utm_source=x&id=5#top, example.org and velmo.example/u/alice',
  `A long one: https://example.com/${'very-'.repeat(12)}long/path/to/the/last-page.html`,
  'Write to @alice_01 about #spring or #весна',
  'Call +7 999 123-45-67 or 8 (999) 123-45-67',
  'Card 4276 1234 5678 9012, 1 234 567,89 ₽, in 2024 it was 3000',
  'An address with **[a label in __two__ marks](https://example.org)** in bold',
  '[example.com](https://example.com:x@evil.example/) says one thing and opens another',
  '[example.com](https://example.com/login) is what it says',
  'https://пример.рф/страница and https://exаmple.com',
  'The killer is ||the **butler**, see [here](https://example.com) or evil.example|| and that is ||all||.',
  '||Everything here is hidden, over more than one line, so that the dust has to wrap at the end of it||',
  '`npm run build` copies itself, **`also bold`**',
  '> Are we still on?\n> __Tomorrow__ then\nYes!',
  '> A quote at the end, long enough that it has to wrap somewhere in the middle of a bubble',
  'Before\n\n```ts\nlet a = 1\nlet b = a + 1\n```\n\nafter',
  `\`\`\`js\n${wide}\n  .then(show)\n\`\`\``,
  '```\nno label\n```',
  '```one line``` and a tail',
  '| Name | Left | Right | Centre |\n|---|:--|--:|:-:|\n| **Anna** | 1 | 2 | 3 |\n| Boris | `a|b` | ||10|| | 30 |',
  '| A |\n|-|\n| narrow |',
  `| ${'A wide column | '.repeat(8)}\n${'|---'.repeat(8)}|\n${'| example.com '.repeat(8)}|\n| one`,
  'שלום, נתראה בשבע ליד הגשר הישן. אביא את המפה.',
  'مرحبا **بك** في example.com مع @alice_01',
  '> مرحبا بك\n> في بيتي',
  'Hello in English\nשלום **בעברית**\nand back again',
  '| שם | גיל |\n|---|---|\n| אנה | 30 |\n| בוריס | 41 |',
  '```\nשלום\n```',
  'First line\n\n\nthree lines below, then blanks\n\n',
  `Onewordwithoutanyspace${'andsoon'.repeat(20)}`,
  '👩‍👩‍👧 ||👩‍👩‍👧 family|| **👍 bold**',
  '**Программа** на __завтра__:\n1. Завтрак\n2. Музей, вход 1 500 ₽\n3. ~~Поход~~ дождь',
  '[a](b) [ ](a.ru) `` two `` ** spaced ** ||||',
  'Search marks **search** in __every search__, `research`, not ||search||: #search https://search.example',
  `A table among words\n${'| x | y |\n|---|---|\n| 1 | 2 |'}\nand words again, so the time fits behind them`,
]

/**
 * Takes the label first and returns the handler: `say('tag')` gives a function that logs 'tag' and
 * whatever value it is called with.
 */
const say = (what: string) => (value: string) => console.info(what, value)

function Bubble({ text, mine }: { text: string; mine: boolean }) {
  const time = <span className={css.time}>12:30</span>
  // Decides where the time goes, so that it is drawn exactly once: as the trailer of the text if
  // it fits there, otherwise in a block of its own below, with `false` as the trailer.
  const fits = richTimeFits(text)
  return (
    <div className={mine ? css.mine : css.theirs}>
      <RichText
        body={text}
        style={{ color: mine ? 'var(--on-brand)' : undefined }}
        tagColor={mine ? 'var(--on-brand)' : undefined}
        onFill={mine}
        onLink={say('link')}
        onTag={say('tag')}
        onMention={say('mention')}
        highlight={text.startsWith('Search') ? 'search' : undefined}
        trailer={fits && time}
      />
      {!fits && <div className={css.below}>{time}</div>}
    </div>
  )
}

/** A text field with the marks' keys and their bar. */
function Editor() {
  const field = useRef<HTMLTextAreaElement>(null)
  const [text, setText] = useState('Select a word here, or type **marks** yourself')
  const format = (kind: FormatKind) => {
    // The field is rendered together with the bar and is the source of the key events, so it is
    // mounted whenever this runs. The selection is read from the element because React state does
    // not hold it.
    const { selectionStart: start, selectionEnd: end } = field.current!
    const result = applyFormat(text, { start, end }, kind)
    // The new text has to be in the textarea before the next line runs. With an ordinary, batched
    // update the field would still hold the old value, and offsets counted in the new text could
    // be cut short or moved by the later write.
    flushSync(() => setText(result.text))
    field.current!.setSelectionRange(result.selection.start, result.selection.end)
  }
  const key = (event: KeyboardEvent) => {
    // Ctrl or Cmd counts, but not together with Alt, because AltGr arrives as Ctrl+Alt on some
    // systems and has to go on typing characters. `code` names the physical key, so the shortcuts
    // do not depend on the keyboard layout.
    const kind = (event.ctrlKey || event.metaKey) && !event.altKey && formatForKey(event.code, event.shiftKey)
    if (!kind) return
    // Comes after the test, so only keys that stand for a format lose their browser action and
    // other shortcuts keep working.
    event.preventDefault()
    format(kind)
  }
  return (
    <div className={css.editor}>
      <FormatBar edge={0} onFormat={format} />
      <textarea
        ref={field}
        aria-label="Text"
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={key}
      />
      <Bubble text={text} mine={false} />
    </div>
  )
}

export default function Texts() {
  return (
    <Lane className={css.lane}>
      <Editor />
      {texts.map(text => (
        <div key={text} className={css.pair}>
          <Bubble text={text} mine={false} />
          <Bubble text={text} mine />
        </div>
      ))}
    </Lane>
  )
}
