import { drawPicture } from '@/lib/media/picture'
import { photoMaxSide, shrinkPhoto } from '@/lib/media/shrink'
import type { ShrunkPhoto } from '@/lib/messenger/records/outgoing'
import { createStore } from '@/lib/store'

/** A photo on this device; zeros for a size that nobody has measured. */
export type StoryPhoto = { uri: string; width: number; height: number }

/** Width by height. */
export const ASPECTS = { original: null, story: 9 / 16, portrait: 4 / 5, square: 1 } as const
export type Aspect = keyof typeof ASPECTS

const QUALITY = 0.92
const PLAIN = { turn: 0, aspect: 'original' } as const

type Edit = { turn: 0 | 90 | 180 | 270; aspect: Aspect }
type State = Edit & {
  /** What will be published. */
  photo: StoryPhoto | null
  doing: 'opening' | 'cutting' | 'publishing' | null
}

/** The largest box of that shape in the middle; undefined keeps all. */
export function middleBox({ width, height }: { width: number; height: number }, shape: number | null) {
  if (!shape) return undefined
  if (width / height > shape)
    return {
      x: Math.round((width - height * shape) / 2),
      y: 0,
      width: Math.round(height * shape),
      height,
    }
  return { x: 0, y: Math.round((height - width / shape) / 2), width, height: Math.round(width / shape) }
}

async function draw(...work: Parameters<typeof drawPicture>): Promise<StoryPhoto> {
  const { blob, width, height } = await drawPicture(...work)
  return { uri: URL.createObjectURL(blob), width, height }
}

/**
 * A photo that becomes a story. Each turn and crop begins with the same picture, so none of them wears it out, and only
 * the latest result is kept. Steps that fail throw, but for those of a draft that was closed meanwhile.
 */
export function createDraft(picked: StoryPhoto) {
  const state = createStore<State>({ ...PLAIN, photo: null, doing: 'opening' })
  let base: StoryPhoto | null = null
  let closed = false
  const set = (change: Partial<State>) => state.set({ ...state.get(), ...change })
  const drop = (photo: StoryPhoto | null) => photo && URL.revokeObjectURL(photo.uri)

  function show(photo: StoryPhoto) {
    const before = state.get().photo
    set({ photo, doing: null })
    if (before !== base) drop(before)
  }

  /** Null: nobody waits for it any more. */
  async function unlessClosed(drawing: Promise<StoryPhoto>): Promise<StoryPhoto | null> {
    const photo = await drawing.catch(error => {
      if (closed) return null
      throw error
    })
    if (!closed) return photo
    drop(photo)
    return null
  }

  async function edit(change: Partial<Edit>) {
    const { photo, doing, turn, aspect } = state.get()
    if (!base || !photo || doing) return
    const next = { turn, aspect, ...change }
    if (next.turn === PLAIN.turn && next.aspect === PLAIN.aspect) {
      set(next)
      return show(base)
    }
    set({ ...next, doing: 'cutting' })
    const { width, height } = base
    const turned = next.turn % 180 ? { width: height, height: width } : { width, height }
    const crop = middleBox(turned, ASPECTS[next.aspect])
    try {
      const cut = await unlessClosed(draw(base.uri, { turn: next.turn, crop, quality: QUALITY }))
      if (cut) show(cut)
    } catch (error) {
      // As the picture still is.
      set({ turn, aspect, doing: null })
      throw error
    }
  }

  return {
    state,
    async open() {
      base = await unlessClosed(draw(picked.uri, { side: photoMaxSide(), quality: QUALITY }))
      if (base) show(base)
    },
    /** A quarter, against the clock. */
    turn: () => edit({ turn: ((state.get().turn + 270) % 360) as Edit['turn'] }),
    crop: (aspect: Aspect) => edit({ aspect }),
    async publish(send: (photo: ShrunkPhoto) => Promise<unknown>) {
      const { photo, doing } = state.get()
      if (!photo || doing) return
      set({ doing: 'publishing' })
      try {
        const small = await shrinkPhoto(photo)
        try {
          if (!closed) await send(small)
        } finally {
          URL.revokeObjectURL(small.uri)
        }
      } finally {
        set({ doing: null })
      }
    },
    close() {
      closed = true
      const { photo } = state.get()
      drop(base)
      if (photo !== base) drop(photo)
    },
  }
}
