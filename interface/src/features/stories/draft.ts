import { drawPicture } from '@/lib/media/picture'
import { photoMaxSide } from '@/lib/media/shrink'
import type { ShrunkPhoto } from '@/lib/messenger/records/outgoing'

/** A photo on this device; zeros for a size that nobody has measured. */
export type StoryPhoto = { uri: string; width: number; height: number }

/** Width by height; null keeps all of the photo. */
export const ASPECTS = { original: null, story: 9 / 16, portrait: 4 / 5, square: 1 } as const
export type Aspect = keyof typeof ASPECTS

/** What becomes of the photo: a turn with the clock, and then a cut out of its middle. */
export type Edit = { turn: 0 | 90 | 180 | 270; aspect: Aspect }
export const untouched: Edit = { turn: 0, aspect: 'original' }

export const quarterBack = ({ turn }: Edit) => ((turn + 270) % 360) as Edit['turn']

/** What is left of the turned photo, in its pixels. */
export function boxOf(photo: { width: number; height: number }, { turn, aspect }: Edit) {
  const [width, height] = turn % 180 ? [photo.height, photo.width] : [photo.width, photo.height]
  const shape = ASPECTS[aspect] ?? width / height
  if (width / height > shape) {
    const cut = height * shape
    return { x: Math.round((width - cut) / 2), y: 0, width: Math.round(cut), height }
  }
  const cut = width / shape
  return { x: 0, y: Math.round((height - cut) / 2), width, height: Math.round(cut) }
}

/** The photo that all edits begin with, upright and no larger than it can be sent. Its address is to be revoked. */
export async function openPhoto({ uri }: StoryPhoto): Promise<StoryPhoto> {
  const { blob, ...size } = await drawPicture(uri, { side: photoMaxSide(), quality: 0.92 })
  return { uri: URL.createObjectURL(blob), ...size }
}

/** The photo as it is published. Its address is to be revoked. */
export async function finishPhoto(photo: StoryPhoto, edit: Edit): Promise<ShrunkPhoto> {
  const { blob, ...size } = await drawPicture(photo.uri, {
    turn: edit.turn,
    crop: boxOf(photo, edit),
    quality: 0.7,
  })
  return { uri: URL.createObjectURL(blob), base64: '', mime: 'image/jpeg', ...size }
}
