import { createStore } from '@/lib/store'

export type CutPhoto = { uri: string; width: number; height: number }

type Asked = { photo: CutPhoto; done: (photo: CutPhoto | null) => void }

/** Whoever wants a photo cut square; the page's photo editor answers. */
export const squareAsked = createStore<Asked | null>(null)

/** Null: the person changed their mind. Whoever has no more use for the result revokes its address. */
export function cutSquare(photo: CutPhoto): Promise<CutPhoto | null> {
  squareAsked.get()?.done(null)
  return new Promise(answer => {
    const done = (cut: CutPhoto | null) => {
      squareAsked.set(null)
      answer(cut)
    }
    squareAsked.set({ photo, done })
  })
}
