/** What a channel may be written in. Kyrgyz is a language of the interface only. */
export const channelLanguageNames = {
  ru: 'Русский',
  kk: 'Қазақша',
  en: 'English',
  ar: 'العربية',
  uz: 'Oʻzbek',
  tg: 'Тоҷикӣ',
  de: 'Deutsch',
  fr: 'Français',
  pt: 'Português',
  tr: 'Türkçe',
  fa: 'فارسی',
} as const

export type ChannelLanguage = keyof typeof channelLanguageNames

export const CHANNEL_LANGUAGES = Object.keys(channelLanguageNames) as ChannelLanguage[]

export const isChannelLanguage = (value: unknown): value is ChannelLanguage =>
  typeof value === 'string' && Object.hasOwn(channelLanguageNames, value)

export const defaultChannelLanguage = (code: string): ChannelLanguage =>
  isChannelLanguage(code) ? code : 'ru'
