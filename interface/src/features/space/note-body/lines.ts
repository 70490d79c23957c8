import { drawingSvg } from '../drawing/picture'
import { DEFAULT_RATIO } from '../drawing/strokes'
import type { Blocks, NoteBlock } from '../note/blocks'
import { hasMarks, isPicture, type MarkSpan, spansOf } from '../note/marks'
import css from './lines.module.css'

// Each block is a child of the page's editable element. Bullets, numbers and the looks come from the style sheet.

/** What a browser or another program may have put into a text unseen. */
const UNSEEN = /\u200B/g
export const withoutUnseen = (text: string) => text.replace(UNSEEN, '')

const isText = (node: Element) => node instanceof HTMLElement && node.dataset.text !== undefined

/** Where a line's text stands; null for a picture and for a line that the browser has taken apart. */
export const textIn = (line: Element): HTMLElement | null => {
  const text = [...line.children].find(isText)
  return text ? (text as HTMLElement) : null
}

export const shownText = (text: Node) => withoutUnseen(text.textContent ?? '')

function make(className: string, ...children: (Node | string)[]): HTMLElement {
  const made = document.createElement('div')
  made.className = className
  made.append(...children)
  return made
}

function drawSpan({ text, marker, bold, italic, link }: MarkSpan) {
  const span = document.createElement('span')
  span.className = [marker && css.marker, bold && css.bold, italic && css.italic, link && css.link]
    .filter(Boolean)
    .join(' ')
  span.textContent = text
  return span
}

const signatureOf = (text: string) =>
  hasMarks(text)
    ? spansOf(text)
        .map(({ text, marker, bold, italic, link }) =>
          [text.length, marker && 'm', bold && 'b', italic && 'i', link && 'l'].filter(Boolean).join(''),
        )
        .join()
    : ''

function drawText(place: HTMLElement, text: string) {
  const signature = signatureOf(text)
  place.dataset.sig = signature
  place.replaceChildren(...(signature ? spansOf(text).map(drawSpan) : text ? [text] : []))
  // The last line needs something to be seen by, and to hold the caret.
  if (!text || text.endsWith('\n')) place.append(document.createElement('br'))
}

/** False: what the browser made of the text is what we would have drawn. */
function needsDrawing(place: HTMLElement, text: string): boolean {
  if (place.dataset.sig !== signatureOf(text) || shownText(place) !== text) return true
  if (place.dataset.sig) return false
  const [first, ...others] = place.children
  return Boolean(first && (first.tagName !== 'BR' || others.length)) || (place.textContent ?? '') !== text
}

/** What the pictures of a note say to those who can't see them, and to those who may draw. */
export type PictureWords = { photo: string; drawing: string; emptyDrawing: string }

function drawPicture(line: HTMLElement, block: NoteBlock, words: PictureWords) {
  const { type, uri = '', ratio = DEFAULT_RATIO, strokes = [] } = block
  line.contentEditable = 'false'
  const button = make(css.picture!)
  button.role = 'button'
  button.tabIndex = 0
  const drawing = strokes.length ? words.drawing : words.emptyDrawing
  button.ariaLabel = type === 'image' ? words.photo : drawing
  if (type === 'image') {
    const image = Object.assign(document.createElement('img'), { src: uri, alt: '', draggable: false })
    image.style.aspectRatio = String(ratio)
    button.append(image)
  } else {
    button.append(drawingSvg(strokes, ratio))
    if (!strokes.length) button.append(make(css.hint!, words.emptyDrawing))
  }
  line.replaceChildren(button)
}

function drawLine(line: HTMLElement, block: NoteBlock, words: PictureWords) {
  line.className = css.line!
  line.dir = 'auto'
  line.dataset.id = block.id
  line.dataset.type = block.type
  if (isPicture(block.type)) return drawPicture(line, block, words)
  const text = textIn(line) ?? make(css.text!)
  text.dataset.text = '1'
  if (shownText(text) !== block.text || !text.firstChild || needsDrawing(text, block.text))
    drawText(text, block.text)
  if (block.type !== 'check') {
    delete line.dataset.done
    return line.replaceChildren(text)
  }
  const { done = false } = block
  line.dataset.done = done ? '1' : ''
  const circle = make(css.circle!)
  circle.contentEditable = 'false'
  circle.dataset.check = '1'
  circle.role = 'checkbox'
  circle.ariaChecked = String(done)
  text.id = `line-${block.id}`
  circle.setAttribute('aria-labelledby', text.id)
  line.replaceChildren(circle, text)
}

export type Lines = ReturnType<typeof createLines>

/** The lines of a note in the page, and which block each of them shows. */
export function createLines(root: HTMLElement, words: () => PictureWords) {
  const elements = new Map<string, HTMLElement>()
  const shown = new WeakMap<Node, NoteBlock>()

  return {
    blockOf: (line: Node) => shown.get(line),
    elementOf: (block: NoteBlock) => elements.get(block.id),
    /** The page has it already, since the browser did that. */
    note: (line: Node, block: NoteBlock) => shown.set(line, block),
    /** False: the browser took something along, or left its own beside it. */
    isSound(line: HTMLElement, { type, text }: NoteBlock): boolean {
      const { firstChild, lastChild, childNodes } = line
      const place = textIn(line)
      const circle = firstChild instanceof HTMLElement && firstChild.dataset.check !== undefined
      const whole =
        lastChild === place && (type === 'check' ? circle && childNodes.length === 2 : firstChild === place)
      return whole && !needsDrawing(textIn(line)!, text)
    },
    /** The caret must be put back. */
    redraw: (line: HTMLElement) => drawLine(line, shown.get(line)!, words()),
    /** Draws what has changed; unchanged lines stay as they are. */
    draw(blocks: Blocks) {
      const wanted = new Set(blocks.map(({ id }) => id))
      for (const child of [...root.childNodes]) {
        const block = child instanceof HTMLElement ? shown.get(child) : undefined
        if (block && wanted.has(block.id) && elements.get(block.id) === child) continue
        child.remove()
        if (block && elements.get(block.id) === child) elements.delete(block.id)
      }
      let place = root.firstChild
      for (const block of blocks) {
        let line = elements.get(block.id)
        const before = line && shown.get(line)
        if (!line || !before || isPicture(before.type) !== isPicture(block.type)) {
          const made = document.createElement('div')
          if (line === place) place = made
          line?.replaceWith(made)
          line = made
          elements.set(block.id, line)
        }
        if (shown.get(line) !== block) drawLine(line, block, words())
        shown.set(line, block)
        if (line === place) place = line.nextSibling
        else root.insertBefore(line, place)
      }
    },
  }
}
