import { type CameraWish, cameraAsked, type Shot } from './camera-asked'
import { pickFiles } from './pick'

const LONGEST_MS = 150_000

/** Null: nothing was taken. The person has been told when there is no camera. */
export async function takeWithCamera(wish: Partial<CameraWish> = {}): Promise<Shot | null> {
  const { films = false, longestMs = LONGEST_MS } = wish
  // Phones have a better camera than a page can show.
  if (matchMedia('(pointer: coarse)').matches) {
    const accept = films ? 'image/*,video/*' : 'image/*'
    const [file] = (await pickFiles({ accept, capture: 'environment' })) ?? []
    return file ? { file } : null
  }
  cameraAsked.get()?.done(null)
  return new Promise(answer => {
    const done = (shot: Shot | null) => {
      cameraAsked.set(null)
      answer(shot)
    }
    cameraAsked.set({ wish: { films, longestMs }, done })
  })
}
