/*
 * Checks the edits of a note's lines with notes drawn as short strings. `read` turns a drawing
 * into blocks and points, a small helper for each edit runs it, and `show` draws the result, so
 * that a row of the table reads as before and after. A last test feeds damaged blocks to
 * `soundBlocks`.
 */
import { expect, it } from 'vitest'
import { type Blocks, type BlockType, emptyNote, NEXT_TYPE, soundBlocks } from './blocks'
import {
  breakLine,
  changeType,
  type Edit,
  insertPicture,
  joinAbove,
  joinBelow,
  type Point,
  replaceBetween,
} from './edits'
import { isPicture } from './marks'

/** "title:one|text:t[w]o|image": the selection stands in brackets, a caret is "^", in a picture behind its name. */
function read(drawn: string) {
  // Signs are collected in reading order and take up no room: "text:t[w]o" gives the text "two"
  // with the offsets 1 and 2.
  const points: Point[] = []
  const blocks: Blocks = drawn.split('|').map((part, line) => {
    const [, type = '', signed = ''] = /^(\w+):?(.*)$/.exec(part)!
    let text = ''
    for (const letter of signed) {
      if ('[]^'.includes(letter)) points.push({ line, offset: text.length })
      else text += letter
    }
    // The name of a picture serves only to count offsets: in "image:[a]" the points are 0 and 1,
    // before and behind it, while the block's text stays empty.
    const block = { id: String(line), type: type as BlockType, text: isPicture(type) ? '' : text }
    // A "!" at the end means ticked off and is cut from the text.
    return text.endsWith('!') ? { ...block, text: text.slice(0, -1), done: true } : block
  })
  // One sign is a caret, so both points are the same; without a sign it stands at the very start.
  const [from = { line: 0, offset: 0 }, to = from] = points
  return { blocks, from, to }
}

function show(edit: Edit | null) {
  if (!edit) return null
  return edit.blocks
    .map(({ type, text, done }, line) => {
      const { caret } = edit
      // A caret behind a picture shows as ">^", one before it as "^".
      const shown = isPicture(type) ? '>'.slice(0, line === caret.line ? caret.offset : 0) : text
      const marked =
        line === caret.line ? `${shown.slice(0, caret.offset)}^${shown.slice(caret.offset)}` : shown
      return `${type}:${marked}${done ? '!' : ''}`
    })
    .join('|')
}

const over = (text: string) => (drawn: string) => {
  const { blocks, from, to } = read(drawn)
  // A slash parts lines, and an empty text is still one line, which makes it a plain deletion.
  return show(replaceBetween(blocks, { from, to }, text.split('/')))
}
const enter = (drawn: string) => show(breakLine(read(drawn).blocks, read(drawn).from))
const backspace = (drawn: string) => show(joinAbove(read(drawn).blocks, read(drawn).from.line))
const del = (drawn: string) => show(joinBelow(read(drawn).blocks, read(drawn).from.line))
const heading = (drawn: string) => {
  const { blocks, from, to } = read(drawn)
  // Toggling is on, so a heading that is selected whole becomes text again.
  return show(changeType(blocks, from.line, { start: from.offset, end: to.offset }, 'heading', true))
}
const picture = (drawn: string) =>
  show(insertPicture(read(drawn).blocks, read(drawn).from, { id: 'p', type: 'image', text: '' }))

// In the first row "o" is left before the selection and "o" behind it. They meet in the title, the
// first line that is no picture, with the caret at 1; the tick of the check goes with its line.
it.each([
  [over(''), 'title:o[ne|image:|check:tw]o!', 'title:o^o'],
  [over('x'), 'image:[|title:one|text:two|image:a]', 'title:x^'],
  [over(''), 'image:[|text:one|image:a]', 'text:^'],
  [over(''), 'image:[a]', 'title:^'],
  [over('x'), 'text:a|image:a^', 'text:a|image:|text:x^'],
  [over('a/b/c'), 'bullet:x^y', 'bullet:xa|bullet:b|bullet:c^y'],
  [enter, 'title:ab^', 'title:ab|text:^'],
  [enter, 'check:ab^cd!', 'check:ab!|check:^cd'],
  [enter, 'bullet:a|bullet: ^', 'bullet:a|text:^ '],
  [backspace, 'text:a|check:^b!', 'text:a|text:^b'],
  [backspace, 'title:a|text:^b', 'title:a^b'],
  [backspace, 'text:a|image:|text:^b', 'text:a|text:^b'],
  [backspace, 'title:^a', null],
  [del, 'title:a^|check:b!', 'title:a^b'],
  [del, 'title:a^|drawing:', 'title:a^'],
  [del, 'title:a^', null],
  [heading, 'text:hello [world] again', 'text:hello|heading:world^|text:again'],
  [heading, 'heading:[all]', 'text:all^'],
  [picture, 'check:buy^ milk!', 'check:buy!|image:|check:^ milk!'],
  [picture, 'text:^word', 'image:|text:^word'],
  [picture, 'title:word^', 'title:word|image:|text:^'],
])('%o: %s', (change, before, after) => expect(change(before)).toBe(after))

it('a damaged note opens with what is left of it', () => {
  const good = { id: 'a', type: 'text' as const, text: 'x' }
  // Only `good` and the drawing may come through: the others lack fields, have a type found only
  // on the prototype of objects, or repeat an id.
  const odd = [
    null,
    { id: 'b' },
    { id: 'c', type: 'constructor', text: '' },
    good,
    { ...good, text: 'twice' },
    { id: 'd', type: 'drawing', text: '', strokes: [null, { p: [1, null] }, { p: [1, 2], c: 'ink', w: 3 }] },
  ]
  const drawing = { id: 'd', type: 'drawing', text: '', strokes: [{ p: [1, 2], c: 'ink', w: 3 }] }
  expect(soundBlocks(odd as unknown as Blocks)).toEqual([good, drawing])
  // The id is made anew each time, so it is left out of the comparison.
  expect(soundBlocks([])).toMatchObject([{ type: 'title', text: '' }])
  expect(Object.keys(NEXT_TYPE)).toContain(emptyNote()[0]!.type)
})
