import type { ChannelLanguage } from '@/lib/media-kinds/channel-languages'

/** Letters that tell a language; the first that is found decides. */
const LETTERS: [RegExp, ChannelLanguage][] = [
  [/[ӘәҒғҚқҢңӨөҰұҮүҺһІі]/, 'kk'],
  [/[ҲҳҶҷӢӣӮӯ]/, 'tg'],
  [/[А-яЁё]/, 'ru'],
  [/[\u0600-\u06FF]/, 'ar'],
]

/** For posts of a channel that doesn't say its language. */
export const guessLanguage = (text: string): ChannelLanguage =>
  LETTERS.find(([letters]) => letters.test(text))?.[1] ?? 'en'
