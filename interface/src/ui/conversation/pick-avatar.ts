/*
 * Lets a person choose or take an avatar and makes it ready to upload. `pickAvatar` gets one shot,
 * gives it an object URL and sends it down one of two paths: a photo is measured, cut square and
 * shrunk, a film is checked and gets a shrunk poster beside it. Object URLs are released on the
 * way, except that of a film that is returned, which its receiver then owns.
 */
import { currentText } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { type Shot, takeWithCamera } from '@/lib/media/camera'
import { pickFiles } from '@/lib/media/pick'
import { AVATAR_SIDE, measurePhoto, shrinkPhoto } from '@/lib/media/shrink'
import { cutSquare } from '@/lib/media/square-cut'
import { measureVideo, videoPoster } from '@/lib/media/video'
import type { AvatarVideo } from '@/lib/messenger/areas/account'
import type { ShrunkPhoto } from '@/lib/messenger/records/outgoing'

export const AVATAR_VIDEO_MAX_MS = 10_000
export const AVATAR_VIDEO_MAX_BYTES = 20 * 2 ** 20
/** Clips are rarely cut to the millisecond. */
const SLACK_MS = 500

type Trouble = 'tooLong' | 'tooBig' | 'badFormat'

export type AvatarPick = { photo: ShrunkPhoto; video: AvatarVideo | null }

type Options = {
  /** In place of what the device has. */
  camera?: boolean
  /** False: photos alone. */
  video?: boolean
}

function typeOf({ type, name }: File): string {
  // Drops parameters: "video/mp4;codecs=avc1" becomes "video/mp4".
  const mime = type.toLowerCase().split(';')[0]!
  if (mime === 'video/quicktime' || /\.mov$/i.test(name)) return 'video/quicktime'
  // A file without a type counts as MP4 unless its name ends in .mov, which was settled above.
  return !mime || /\.mp4$/i.test(name) ? 'video/mp4' : mime
}

/** Why a clip can't be an avatar; null: it can. Nobody may know how long it is. */
export function troubleWith(clip: File, durationMs = 0): Trouble | null {
  // The limit with its slack is 10,500 ms: 10,400 passes and 10,600 doesn't. An unknown length
  // comes as 0 and passes.
  if (durationMs > AVATAR_VIDEO_MAX_MS + SLACK_MS) return 'tooLong'
  if (clip.size > AVATAR_VIDEO_MAX_BYTES) return 'tooBig'
  return ['video/mp4', 'video/quicktime'].includes(typeOf(clip)) ? null : 'badFormat'
}

/**
 * A known duration is enough; the name helps where the file carries no type.
 */
const isFilm = ({ file: { type, name }, durationMs }: Shot) =>
  durationMs !== undefined || type.startsWith('video/') || /\.(mov|mp4)$/i.test(name)

async function pickShot(camera: boolean, films: boolean): Promise<Shot | null> {
  if (camera) return takeWithCamera({ films, longestMs: AVATAR_VIDEO_MAX_MS })
  const [file] = (await pickFiles({ accept: films ? 'image/*,video/*' : 'image/*' })) ?? []
  return file ? { file } : null
}

async function shrunk(uri: string): Promise<ShrunkPhoto> {
  try {
    // The `await` matters: without it `finally` would release the address while the picture is
    // still being read.
    return await shrinkPhoto({ uri }, AVATAR_SIDE)
  } finally {
    URL.revokeObjectURL(uri)
  }
}

async function photoOf(uri: string): Promise<AvatarPick | null> {
  const size = await measurePhoto(uri)
  if (!size.width) {
    const { photoEdit } = currentText()
    notice(photoEdit.failed)
    return null
  }
  const cut = await cutSquare({ uri, ...size })
  return cut && { photo: await shrunk(cut.uri), video: null }
}

async function clipOf({ file, durationMs }: Shot, uri: string): Promise<AvatarPick | null> {
  const length = durationMs ?? (await measureVideo(uri)).durationMs
  const trouble = troubleWith(file, length)
  const poster = trouble ? null : await videoPoster(uri)
  // A clip that passed the checks but yields no poster is reported as a bad format.
  if (!poster) {
    const { avatars } = currentText()
    const reason = trouble ?? 'badFormat'
    notice(avatars[reason], avatars[`${reason}Copy`])
    return null
  }
  // A length of 0 means unknown, and the longest allowed is stated in its place.
  const video = { uri, mime: typeOf(file), durationMs: length || AVATAR_VIDEO_MAX_MS, file }
  return { photo: await shrunk(poster.uri), video }
}

/** A square photo or a short film. Null: there is none, and the person knows why. */
export async function pickAvatar({ camera = false, video = true }: Options = {}): Promise<AvatarPick | null> {
  const shot = await pickShot(camera, video)
  if (!shot) return null
  const uri = URL.createObjectURL(shot.file)
  const picked = isFilm(shot) ? await clipOf(shot, uri) : await photoOf(uri)
  // The film's own address goes with the answer.
  if (!picked?.video) URL.revokeObjectURL(uri)
  return picked
}
