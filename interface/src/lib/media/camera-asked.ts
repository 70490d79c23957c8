import { createStore } from '@/lib/store'

export type CameraWish = {
  /** Films as well, up to this length. */
  films: boolean
  longestMs: number
}

export type Shot = { file: File; durationMs?: number }

type Asked = { wish: CameraWish; done: (shot: Shot | null) => void }

/** Whoever wants a picture taken, by `camera`; the page's camera view answers. */
export const cameraAsked = createStore<Asked | null>(null)
