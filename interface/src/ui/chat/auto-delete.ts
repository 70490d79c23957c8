import type { UiDictionary } from '@/i18n/dictionary'

type Texts = UiDictionary['vanish']

/** How long messages can live, in seconds, with the names of their texts. */
const LIVES = {
  300: 't300',
  3600: 't3600',
  86400: 't86400',
  604800: 't604800',
  2592000: 't2592000',
} as const satisfies Record<number, keyof Texts>

export const AUTO_DELETE_SECONDS = Object.keys(LIVES).map(Number)

export const autoDeleteLabel = (seconds: number | null | undefined, texts: Texts): string => {
  const name = LIVES[seconds as keyof typeof LIVES]
  return name ? texts[name] : texts.autoDeleteOff
}
