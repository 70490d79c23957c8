import { isSame, type Point, type Stretch } from '../note/edits'
import { isPicture } from '../note/marks'
import { type Shown, select, selectedIn } from './caret'

const isSameStretch = (a: Stretch, b: Stretch) => isSame(a.from, b.from) && isSame(a.to, b.to)

/** What is selected in the note, also where the browser can't select it. */
export function createSelection(root: HTMLElement, shown: () => Shown) {
  /** Everything is selected while the page's selection is this one, which can't begin or end at a picture. */
  let whole: Stretch | null = null
  let last: Stretch | null = null

  function read(): Stretch | null {
    const stretch = selectedIn(shown())
    if (!whole || !stretch || !isSameStretch(whole, stretch)) return stretch
    const { blocks } = shown()
    const { type, text } = blocks.at(-1)!
    const to = { line: blocks.length - 1, offset: isPicture(type) ? 1 : text.length }
    return { from: { line: 0, offset: 0 }, to }
  }

  function forgetWhole() {
    whole = null
    root.removeAttribute('data-all')
  }

  function all() {
    const { blocks } = shown()
    const isText = ({ type }: { type: string }) => !isPicture(type)
    const line = blocks.findLastIndex(isText)
    whole = {
      from: { line: blocks.findIndex(isText), offset: 0 },
      to: { line, offset: blocks[line]!.text.length },
    }
    select(shown(), whole.from, whole.to)
    root.setAttribute('data-all', '')
  }

  return {
    read,
    all,
    forgetWhole,
    /** Counts also while a dialog has the focus. */
    set(from: Point, to = from) {
      last = { from, to }
      select(shown(), from, to)
    },
    /** After the page's selection has changed. */
    follow() {
      // The browser gives up on a note that begins or ends with a picture.
      const { blocks } = shown()
      const atPicture = isPicture(blocks[0]!.type) || isPicture(blocks.at(-1)!.type)
      if (atPicture && document.activeElement === root && !document.getSelection()!.rangeCount) return all()
      last = selectedIn(shown())
      if (whole && !(last && isSameStretch(whole, last))) forgetWhole()
    },
    /** A dialog that closes gives the focus back, but not the caret. */
    comeBack() {
      if (last && last.to.line < shown().blocks.length) select(shown(), last.from, last.to)
    },
  }
}
