/*
 * Turns whatever was thrown while a GIF was made, kept or removed into one sentence for the
 * person. `myGifFailure` goes from the most exact sign to the vaguest, and `inWords` throws its
 * answer as a new error.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { errorText, hasDbCode } from '@/lib/errors/errors'
import { MyGifError } from '@/lib/gifs/source'

const REASONS = {
  too_big: 'tooBig',
  too_short: 'tooShort',
  offline: 'offline',
  download: 'download',
  bad_file: 'badFile',
} as const

const CODES = ['VE001', 'VE002', 'VE007', 'VE072', 'VE073']

/** Why a GIF wasn't kept or taken away. */
export function myGifFailure(error: unknown, text: UiDictionary): string {
  const { myGifs } = text
  if (error instanceof MyGifError) return myGifs[REASONS[error.reason]]
  // Null or undefined may be thrown too; the empty object lets both fall through to the general
  // failure.
  const { message = '', status, statusCode } = (error ?? {}) as Record<string, unknown>
  if (message === 'not_ready') return myGifs.notReady
  // This must come before the check for 403, or a full storage would read as too many GIFs.
  if (CODES.some(code => hasDbCode(error, code))) return errorText(error, myGifs.failed)
  // `Number` makes '403' and 403 equal; a missing status becomes NaN and doesn't match.
  const isRefused = [status, statusCode].map(Number).includes(403)
  if (isRefused || /row-level security|unauthorized/i.test(String(message))) return myGifs.tooMany
  return myGifs.failed
}

/** Runs what may fail for a GIF, and fails in words for the person. */
export const inWords = (text: UiDictionary, work: () => Promise<unknown>) =>
  work().catch(error => {
    throw new Error(myGifFailure(error, text))
  })
