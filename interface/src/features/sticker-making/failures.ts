/*
 * Picks the words to show when a sticker or its sound fails. Errors of the sticker tools and of
 * file preparation are told apart by class, then by code or reason; other errors go to the shared
 * `stickerFailure`. Each way ends in a general text, so an unknown error still gets an answer.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { StickerToolsError } from '@/lib/backend/sticker-tools'
import { errorText } from '@/lib/errors/errors'
import { StickerSoundError } from '@/lib/sticker-sounds/make'
import { stickerFailure } from '@/ui/stickers/failure'
import { StickerFileError } from './files'

type Texts = Pick<UiDictionary, 'myStickers' | 'stickerEditor' | 'stickerSound'>

/**
 * Codes of the tools to keys of the editor's texts; one that isn't listed here gets `failed`.
 */
const TOOLS: Record<string, keyof UiDictionary['stickerEditor']> = {
  nothing_found: 'nothingFound',
  empty: 'nothingFound',
  busy: 'busy',
  too_many: 'tooMany',
  too_big: 'tooBig',
  bad_media: 'badMedia',
  network: 'network',
  cutout_expired: 'expired',
}

/** Why no sticker came of a picture. */
export function toolFailure(error: unknown, { myStickers, stickerEditor }: Texts): string {
  if (error instanceof StickerFileError)
    return error.reason === 'too_big' ? myStickers.tooBig : myStickers.badFile
  const name = error instanceof StickerToolsError ? TOOLS[error.code] : undefined
  return stickerEditor[name ?? 'failed']
}

/** The same for whatever may fail from a picture to a stored sticker. */
export const makingFailure = (error: unknown, text: Texts) =>
  error instanceof StickerToolsError || error instanceof StickerFileError
    ? toolFailure(error, text)
    : stickerFailure(error, text)

const SOUNDS = { too_big: 'tooBig', no_audio: 'noAudio', too_short: 'tooShort', bad_file: 'badFile' } as const

/** Why a sticker got no sound. */
export function soundFailure(error: unknown, text: Texts): string {
  if (error instanceof StickerSoundError) return text.stickerSound[SOUNDS[error.reason]]
  // `stickerFailure` gives a text, not a kind, so its general answer is known by comparing. Then
  // `errorText` has its turn, with the sound's own failure text at hand.
  const known = stickerFailure(error, text)
  return known === text.myStickers.failed ? errorText(error, text.stickerSound.failed) : known
}
