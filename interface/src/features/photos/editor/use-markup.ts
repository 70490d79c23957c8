/*
 * Holds the drawn shapes, the chosen tool, colour and thickness, the text being written and the
 * steps to take back. Gestures read the shapes through now, which is up to date even before React
 * has rendered again. Finished changes go through commit, which puts the old list on the undo
 * stack and shows the new one; the eraser calls show and remember separately, to make one step of
 * many changes. Lists are replaced and not altered in place, so the stack can keep the old ones as
 * they are.
 */
import { useRef, useState } from 'react'
import { haptics } from '@/lib/haptics'
import { type MarkupView, type Point, scaleOf } from '../markup/geometry'
import {
  MARKUP_COLORS,
  type MarkupShape,
  type Step,
  TEXT_SIZES,
  type TextShape,
  type Tool,
  textLines,
} from '../markup/shapes'

/** A text while it is written: a new one has no id yet. */
type TextEntry = Omit<TextShape, 'id' | 'kind'> & { id: number | null }

type Shapes = readonly MarkupShape[]
/** A shape without its id. */
type NewShape = MarkupShape extends infer Each ? (Each extends MarkupShape ? Omit<Each, 'id'> : never) : never

/** What has been drawn, with what, and how to take it back. */
export function useMarkup() {
  const [tool, setTool] = useState<Tool>('pen')
  const [color, setColor] = useState<string>(MARKUP_COLORS[0])
  const [step, setStep] = useState<Step>(1)
  const [shapes, setShapes] = useState<Shapes>([])
  const [before, setBefore] = useState<readonly Shapes[]>([])
  const [hidden, hide] = useState<number | null>(null)
  const [entry, setEntry] = useState<TextEntry | null>(null)
  /** For gestures, which run on between two drawings. */
  const latest = useRef(shapes)
  // Counts up before use, so the first shape gets 1 and 0 stays free for drafts. It isn't set back
  // by undo or clear, so no id is given twice.
  const lastId = useRef(0)

  // The ref is set at once and the state for the next render. Setting the state alone would let a
  // second change in the same moment start from the old list and lose the first.
  function show(next: Shapes) {
    latest.current = next
    setShapes(next)
  }
  const remember = (earlier: Shapes) => setBefore(all => [...all, earlier])
  // The old list must be remembered first: show overwrites it in the ref.
  function commit(next: Shapes) {
    remember(latest.current)
    show(next)
  }
  const add = (shape: NewShape) =>
    commit([...latest.current, { ...shape, id: ++lastId.current } as MarkupShape])
  const change = (id: number, part: Partial<TextShape>) =>
    commit(latest.current.map(shape => (shape.id === id ? ({ ...shape, ...part } as MarkupShape) : shape)))

  // Also ends the hiding, or an existing label would stay invisible after its writing was given
  // up.
  function closeEntry() {
    setEntry(null)
    hide(null)
  }
  return {
    tool,
    color,
    step,
    shapes,
    hidden,
    entry,
    canUndo: before.length > 0,
    now: () => latest.current,
    show,
    remember,
    add,
    change,
    hide,
    pickTool(next: Tool) {
      haptics.select()
      setTool(next)
    },
    pickStep(next: Step) {
      haptics.select()
      setStep(next)
    },
    pickColor(next: string) {
      haptics.select()
      setColor(next)
      // The open text takes the new colour too; with none open, null stays null.
      setEntry(open => open && { ...open, color: next })
    },
    undo() {
      const last = before.at(-1)
      if (!last) return
      haptics.select()
      setBefore(before.slice(0, -1))
      show(last)
    },
    // An undo step like the others, so everything can be brought back.
    clear() {
      haptics.select()
      commit([])
    },
    write: (text: string) => setEntry(open => open && { ...open, text }),
    /** Upright on the photo as it is turned now. */
    beginText: (at: Point, view: MarkupView) =>
      setEntry({
        id: null,
        at,
        text: '',
        color,
        size: TEXT_SIZES[step] / scaleOf(view),
        turn: view.rotation,
      }),
    editText(label: TextShape) {
      hide(label.id)
      setEntry(label)
    },
    closeEntry,
    /** False when nothing is being written. */
    commitEntry(): boolean {
      if (!entry) return false
      // Closes in any case, before the shapes are looked at. `entry` still holds the written text
      // below, because setting state doesn't change this render's value.
      closeEntry()
      const { id, ...written } = entry
      const text = textLines(entry.text).join('\n')
      const old = latest.current.find(shape => shape.id === id)
      // Without an id the text is new and is added unless empty. An existing label is removed when
      // its text was emptied, and changed when text or colour differ; left as it was, it makes no
      // undo step.
      if (id === null) {
        if (text) add({ ...written, kind: 'text', text })
      } else if (old?.kind !== 'text') return true
      else if (!text) commit(latest.current.filter(shape => shape !== old))
      else if (text !== old.text || entry.color !== old.color) change(id, { text, color: entry.color })
      return true
    },
  }
}

export type Markup = ReturnType<typeof useMarkup>
