import { bytesToBase64 } from '@/lib/crypto/bytes'
import type { PhotoPreview, PhotoToSend, ShrunkPhoto } from '@/lib/messenger/records/outgoing'
import { createSetting } from '@/lib/storage/setting'
import { drawPicture, openImage } from './picture'

/** The longest sides that a photo can be sent with. */
export const PHOTO_SIZES = [1600, 2560] as const
export const DEFAULT_PHOTO_SIZE = 1600
export const AVATAR_SIDE = 512
const PREVIEW_SIDE = 640
/** A smaller photo is its own preview. */
const PREVIEW_FROM = 768

export const photoSize = createSetting<number>(
  'velmo.photo-size',
  text => PHOTO_SIZES.find(size => String(size) === text) ?? DEFAULT_PHOTO_SIZE,
  String,
  { shared: true },
)
export const photoMaxSide = photoSize.get

type Photo = { uri: string; width?: number; height?: number }
type Size = { width: number; height: number }

/** As it is seen; zeros for what no `img` can show. */
export async function measurePhoto(address: string): Promise<Size> {
  const image = await openImage(address)
  return { width: image?.naturalWidth ?? 0, height: image?.naturalHeight ?? 0 }
}

/** Its bytes are behind `uri`. Whoever has no more use for them revokes it. */
export async function shrinkPhoto({ uri }: Photo, side = photoMaxSide()): Promise<ShrunkPhoto> {
  const { blob, width, height } = await drawPicture(uri, { side, quality: 0.7 })
  return { uri: URL.createObjectURL(blob), base64: '', mime: 'image/jpeg', width, height }
}

/** A small picture to show before the photo itself; null: the photo goes out without one. */
export async function makePreview({ uri, width = 0, height = 0 }: Photo): Promise<PhotoPreview | null> {
  try {
    const size = width && height ? { width, height } : await measurePhoto(uri)
    if (Math.max(size.width, size.height) <= PREVIEW_FROM) return null
    const { blob, ...drawn } = await drawPicture(uri, { side: PREVIEW_SIDE, quality: 0.55 })
    return { base64: bytesToBase64(new Uint8Array(await blob.arrayBuffer())), ...drawn }
  } catch {
    return null
  }
}

/** Made small, and with its preview. */
export async function photoToSend(photo: Photo): Promise<PhotoToSend> {
  const small = await shrinkPhoto(photo)
  return { ...small, preview: await makePreview(small) }
}
