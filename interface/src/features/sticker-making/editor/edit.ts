import type { Cutout } from '@/lib/backend/sticker-tools'
import { createStore } from '@/lib/store'
import { cutText } from '@/lib/text/cut'
import { type Point, thinned } from './thinned'

/** How a picture lies in the square: `x` and `y` are its centre's way from the square's, in sides of it. */
export type EditorView = { scale: number; x: number; y: number }
/** Places and sizes are parts of the square. */
export type EditorText = {
  id: string
  text: string
  x: number
  y: number
  size: number
  color: string
  stroke: string
}
/** In parts of the picture, so that holes move with it; the size of its shorter side. */
export type EraseStroke = { size: number; points: readonly Point[] }
export type Size = { width: number; height: number }

export type Edit = {
  view: EditorView
  /** As the picture is; null until it has loaded. */
  natural: Size | null
  cutout: Cutout | null
  outline: boolean
  texts: readonly EditorText[]
  selected: string | null
  erasing: boolean
  strokes: readonly EraseStroke[]
}

export const TEXT_COLORS = ['#FFFFFF', '#111111', '#FFE14D', '#FF4D6D', '#4DA3FF', '#3DDC84', '#B266FF']
export const TEXT_LENGTH = 80
export const STEP = 1.15

const WHOLE: EditorView = { scale: 1, x: 0, y: 0 }
/** Leaves room for an outline. */
const CUT_OUT: EditorView = { scale: 0.92, x: 0, y: 0 }
const NEW_TEXT = { x: 0.5, y: 0.84, size: 0.13, color: '#FFFFFF', stroke: '#000000' }
const BRUSH = 26
const SPACING = 3
const MOST_POINTS = 600
/** Nobody sees half a pixel. */
const HIDDEN = 0.5

const within = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

const heldView = ({ scale, x, y }: EditorView): EditorView => ({
  scale: within(scale, 0.2, 8),
  x: within(x, -2, 2),
  y: within(y, -2, 2),
})

/** Dark letters get a light rim, and light ones a dark one. */
export function strokeFor(color: string) {
  const [r, g, b] = [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16)) as [
    number,
    number,
    number,
  ]
  return 0.299 * r + 0.587 * g + 0.114 * b > 110 ? '#000000' : '#FFFFFF'
}

/** The picture in the square as it lies there at first, in pixels. */
export function fittedSize({ natural, cutout }: Pick<Edit, 'natural' | 'cutout'>, side: number): Size {
  const { width, height } = cutout ?? natural ?? { width: 1, height: 1 }
  const fit = side / Math.max(width, height)
  return { width: width * fit, height: height * fit }
}

export function boxOf(edit: Edit, side: number) {
  const fitted = fittedSize(edit, side)
  const { scale, x, y } = edit.view
  const [width, height] = [fitted.width * scale, fitted.height * scale]
  return { width, height, left: (0.5 + x) * side - width / 2, top: (0.5 + y) * side - height / 2 }
}

const isTouched = ({ view, cutout, texts, strokes }: Edit) =>
  cutout !== null ||
  texts.length > 0 ||
  strokes.length > 0 ||
  view.scale !== 1 ||
  view.x !== 0 ||
  view.y !== 0

const short = (value: number) => Number(value.toFixed(4))

/** What the tools draw the sticker by. They travel in a header, so they are kept short. */
const paramsOf = ({ view, cutout, outline, texts, strokes }: Edit) => ({
  view,
  outline: outline && (cutout !== null || strokes.length > 0),
  texts: texts.map(({ id: _, ...text }) => text),
  cutout: cutout?.id ?? null,
  start: 0,
  erase: strokes.map(({ size, points }) => ({
    size: short(size),
    points: points.map(([x, y]) => [short(x), short(y)]),
  })),
})

/** What one does to a picture in the editor. Views draw only what they `pick` of it. */
export function createEdit() {
  const state = createStore<Edit>({
    view: WHOLE,
    natural: null,
    cutout: null,
    outline: true,
    texts: [],
    selected: null,
    erasing: false,
    strokes: [],
  })
  const now = state.get
  const set = (change: Partial<Edit>) => state.set({ ...now(), ...change })
  const change = (id: string, step: (text: EditorText) => Partial<EditorText>) =>
    set({ texts: now().texts.map(text => (text.id === id ? { ...text, ...step(text) } : text)) })
  const start = () => (now().cutout ? CUT_OUT : WHOLE)

  return {
    state,
    measure: (natural: Size) => set({ natural }),
    see: (view: EditorView) => set({ view: heldView(view) }),
    zoom(factor: number) {
      const { view } = now()
      set({ view: heldView({ ...view, scale: view.scale * factor }) })
    },
    fit: () => set({ view: start() }),
    useCutout(cutout: Cutout) {
      set({ cutout, view: CUT_OUT, outline: true, strokes: [] })
    },
    restore: () => set({ cutout: null, view: WHOLE, strokes: [] }),
    toggleOutline: () => set({ outline: !now().outline }),
    toggleEraser: () => set({ erasing: !now().erasing, selected: null }),

    /** Begins a hole at a point of the square, in pixels; the answer draws it on. */
    erase(from: { x: number; y: number }, side: number) {
      const box = boxOf(now(), side)
      const inPicture = ({ x, y }: typeof from): Point => [
        (x - box.left) / box.width,
        (y - box.top) / box.height,
      ]
      const size = BRUSH / Math.max(1, Math.min(box.width, box.height))
      const { strokes } = now()
      let points: readonly Point[] = [inPicture(from)]
      let last = from
      const thin = () => {
        points = thinned(points, HIDDEN, box)
      }
      const show = () => set({ strokes: [...strokes, { size, points }] })
      show()
      return {
        to(at: typeof from) {
          if (Math.hypot(at.x - last.x, at.y - last.y) < SPACING) return
          if (points.length >= MOST_POINTS) thin()
          if (points.length >= MOST_POINTS) return
          last = at
          points = [...points, inPicture(at)]
          show()
        },
        end() {
          thin()
          show()
        },
      }
    },
    undoErasing: () => set({ strokes: now().strokes.slice(0, -1) }),

    select: (selected: string | null) => now().selected === selected || set({ selected }),
    /** Without an `id` a new one; an empty text takes it away. */
    write(id: string | null, typed: string) {
      const text = cutText(typed.trim(), 0, TEXT_LENGTH)
      if (id && text) return change(id, () => ({ text }))
      if (id) return this.remove(id)
      if (!text) return
      const made = { id: `t${Date.now()}`, text, ...NEW_TEXT }
      set({ texts: [...now().texts, made], selected: made.id })
    },
    place: (id: string, x: number, y: number) =>
      change(id, () => ({ x: within(x, 0, 1), y: within(y, 0, 1) })),
    resize: (id: string, factor: number) =>
      change(id, ({ size }) => ({ size: within(size * factor, 0.05, 0.35) })),
    paint: (id: string, color: string) => change(id, () => ({ color, stroke: strokeFor(color) })),
    remove: (id: string) => set({ texts: now().texts.filter(text => text.id !== id), selected: null }),

    isTouched: () => isTouched(now()),
    params: () => paramsOf(now()),
  }
}

export type Editing = ReturnType<typeof createEdit>
