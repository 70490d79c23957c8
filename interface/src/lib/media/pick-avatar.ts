/*
 * Gets a picture or short film from the camera or the file dialog and turns it into an avatar: a
 * small square photo, plus the film if one was chosen. The file's type or name decides between the
 * path for films and the one for photos, and both end by packing a drawn still into a data
 * address. Object addresses made on the way are revoked here, except the film's own, which goes
 * out with the result. Film faults that have a text for the person come as `AvatarPickError`;
 * choosing nothing gives null.
 */
import { bytesToBase64 } from '@/lib/crypto/bytes'
import { areaEpoch } from '@/lib/messenger/account-scope'
import type { AvatarVideo } from '@/lib/messenger/areas/account'
import type { ShrunkPhoto } from '@/lib/messenger/records/outgoing'
import { takeWithCamera } from './camera'
import { cutSquare } from './cut-square'
import { pickFiles } from './pick'
import { drawPicture } from './picture'
import { AVATAR_SIDE, measurePhoto } from './shrink'
import { measureVideo, videoPoster } from './video'

export const AVATAR_VIDEO_MAX_MS = 10_000
export const AVATAR_VIDEO_MAX_BYTES = 20 * 2 ** 20
/** Recorders stop a little late. */
const SLACK_MS = 500

export type AvatarPick = { photo: ShrunkPhoto; video: AvatarVideo | null }

/** Its reason names the texts that tell the person, `avatars.<reason>` and `avatars.<reason>Copy`. */
export class AvatarPickError extends Error {
  constructor(readonly reason: 'tooLong' | 'tooBig' | 'badFormat') {
    super(reason)
  }
}

/** Its address holds the picture itself: nobody has to revoke it, and the demo keeps it. */
async function smallPhoto(address: string): Promise<ShrunkPhoto> {
  const { blob, ...size } = await drawPicture(address, { side: AVATAR_SIDE, quality: 0.8 })
  const base64 = bytesToBase64(new Uint8Array(await blob.arrayBuffer()))
  return { uri: `data:image/jpeg;base64,${base64}`, base64, mime: 'image/jpeg', ...size }
}

function videoType({ type, name }: File): string {
  const mime = type.toLowerCase()
  // A `.mov` name wins over the type, so `a.mov` given as video/mp4 still counts as QuickTime.
  if (mime === 'video/quicktime' || /\.mov$/i.test(name)) return 'video/quicktime'
  // A file without a type passes as MP4, and so does one named `.mp4`. Other types come back
  // unchanged for `takeVideo` to refuse, such as video/webm for `a.webm`.
  return !mime || /\.mp4$/i.test(name) ? 'video/mp4' : mime
}

const isVideo = ({ type, name }: File) => type.startsWith('video/') || /\.(mov|mp4)$/i.test(name)

async function takeVideo(file: File, knownMs = 0): Promise<AvatarPick> {
  const uri = URL.createObjectURL(file)
  try {
    // A length of 0 means that it isn't known, so the film itself is asked. `measureVideo` doesn't
    // throw; it answers 0 as well when it learns nothing.
    const durationMs = knownMs || (await measureVideo(uri)).durationMs
    // With the slack, 10 400 ms still passes and 10 501 ms doesn't.
    if (durationMs > AVATAR_VIDEO_MAX_MS + SLACK_MS) throw new AvatarPickError('tooLong')
    if (file.size > AVATAR_VIDEO_MAX_BYTES) throw new AvatarPickError('tooBig')
    const mime = videoType(file)
    if (mime !== 'video/mp4' && mime !== 'video/quicktime') throw new AvatarPickError('badFormat')
    const poster = await videoPoster(uri)
    if (!poster) throw new AvatarPickError('badFormat')
    const photo = await smallPhoto(poster.uri)
    // The poster is already copied into the data address, so its own address can go.
    URL.revokeObjectURL(poster.uri)
    return { photo, video: { uri, mime, durationMs: durationMs || AVATAR_VIDEO_MAX_MS, file } }
  } catch (error) {
    // Only on failure: after a success the film's address belongs to whoever gets the result.
    URL.revokeObjectURL(uri)
    throw error
  }
}

async function takePhoto(file: File): Promise<AvatarPick | null> {
  const uri = URL.createObjectURL(file)
  try {
    // `measurePhoto` answers zeros instead of failing, so an unreadable picture has to be caught
    // here, before the person is asked to cut it.
    if (!(await measurePhoto(uri)).width) throw new Error('picture_unreadable')
    const cut = await cutSquare(uri)
    if (!cut) return null
    const photo = await smallPhoto(cut)
    // When the cut is the same address, the `finally` below revokes it.
    if (cut !== uri) URL.revokeObjectURL(cut)
    return { photo, video: null }
  } finally {
    URL.revokeObjectURL(uri)
  }
}

type Wish = {
  /** Takes the picture instead of looking for one. */
  camera?: boolean
  /** Short films as well. */
  video?: boolean
}

/** A picture for somebody, cut square. Null: nothing was chosen. */
export async function pickAvatar({ camera = false, video = true }: Wish = {}): Promise<AvatarPick | null> {
  // Read before the first wait, so that a change of account while the dialog is open or the
  // picture is drawn shows at the end.
  const epoch = areaEpoch()
  const found = camera
    ? await takeWithCamera({ films: video, longestMs: AVATAR_VIDEO_MAX_MS })
    : { file: (await pickFiles({ accept: video ? 'image/*,video/*' : 'image/*' }))?.[0] }
  if (!found?.file) return null
  // The dialog's answer has no `durationMs`; the undefined put first stands in for it and becomes
  // 0 in `takeVideo`. Naming `file` again keeps the type that the check above has narrowed.
  const { file, durationMs } = { durationMs: undefined, ...found, file: found.file }
  const picked = await (isVideo(file) ? takeVideo(file, durationMs) : takePhoto(file))
  // It was chosen for the account that was left.
  return epoch === areaEpoch() ? picked : null
}
