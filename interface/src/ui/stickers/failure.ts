/*
 * Turns errors from changing one's own stickers into text for the person, and wraps `useAttempt`
 * so that its callers show that text.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { useI18n } from '@/i18n/i18n'
import { errorText, hasDbCode } from '@/lib/errors/errors'
import { useAttempt } from '@/ui/kit/useAttempt'

/**
 * Only these codes have their own wording taken from `errorText`; others go on to the checks for a
 * refusal.
 */
const CODES = ['VE001', 'VE002', 'VE007', 'VE054', 'VE055', 'VE056', 'VE057', 'VE058', 'VE071']

/** Why a change of one's own stickers or packs failed. */
export function stickerFailure(error: unknown, { myStickers }: Pick<UiDictionary, 'myStickers'>): string {
  if (hasDbCode(error, 'not_ready')) return myStickers.notReady
  if (CODES.some(code => hasDbCode(error, code))) return errorText(error, myStickers.failed)
  // Anything can be thrown, even null, so the fields are read from an empty object then.
  const { message, status, statusCode } = (error ?? {}) as Record<string, unknown>
  const refused = /row-level security|unauthorized/i.test(String(message ?? error))
  // `Number` also accepts the text '403'; a missing status gives NaN, which equals nothing.
  return refused || Number(status ?? statusCode) === 403 ? myStickers.tooMany : myStickers.failed
}

/** `useAttempt` for what changes one's own stickers. */
export function useStickerAttempt() {
  const { text } = useI18n()
  const { attempt, busy } = useAttempt()
  return {
    busy: busy !== null,
    attempt: (work: () => Promise<unknown>) =>
      attempt(
        () =>
          work().catch(error => {
            throw new Error(stickerFailure(error, text))
          }),
        { title: '', mark: 'stickers' },
      ),
  }
}
