import { fill } from '@/i18n/fill'
import { useI18n } from '@/i18n/i18n'
import type { TrimWindow } from '@/lib/media/trim'

/** Writes seconds with their tenths, and a piece as its start, its end and how long it is. */
export function useTrimTexts() {
  const { text, locale } = useI18n()
  const tenths = new Intl.NumberFormat(locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 })
  const seconds = (value: number) => fill(text.stickerSound.seconds, { value: tenths.format(value) })
  const piece = ({ start, length }: TrimWindow) =>
    `${seconds(start)} – ${seconds(start + length)} · ${seconds(length)}`
  return { seconds, piece }
}
