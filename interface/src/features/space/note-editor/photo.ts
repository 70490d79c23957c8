import { bytesToBase64 } from '@/lib/crypto/bytes'
import { drawPicture } from '@/lib/media/picture'

const LONGEST_SIDE = 1280

/** A photo as a note keeps it: small, and with its bytes in its address. */
export async function keepPhoto(photo: Blob): Promise<{ uri: string; ratio: number }> {
  const { blob, width, height } = await drawPicture(photo, { side: LONGEST_SIDE, quality: 0.8 })
  const bytes = new Uint8Array(await blob.arrayBuffer())
  return { uri: `data:image/jpeg;base64,${bytesToBase64(bytes)}`, ratio: width / height }
}
