/*
 * Holds the table of interface languages and loads their texts on demand. The code type, the list,
 * the names and the guard all derive from that one table, so a new row extends them together. Both
 * loaders find a module by its language code and add direction marks to the texts of right-to-left
 * languages before handing them on. `localeOf` picks the tag for dates, with a fallback where the
 * platform can't write the language's own.
 */
import type { UiDictionary } from './dictionary'
import { allFromRight } from './from-right'
import type { StartTexts } from './start-texts'

/** The languages that the server's content and notifications come in. */
export type ContentLanguage = 'ru' | 'en' | 'kk'

type Language = {
  /** In the language itself, as pickers show it. */
  name: string
  locale: string
  content: ContentLanguage
  rtl?: true
}

const languages = {
  ru: { name: 'Русский', locale: 'ru-RU', content: 'ru' },
  en: { name: 'English', locale: 'en-GB', content: 'en' },
  kk: { name: 'Қазақша', locale: 'kk-KZ', content: 'kk' },
  tg: { name: 'Тоҷикӣ', locale: 'tg-TJ', content: 'ru' },
  uz: { name: 'Oʻzbekcha', locale: 'uz-UZ', content: 'ru' },
  ky: { name: 'Кыргызча', locale: 'ky-KG', content: 'ru' },
  ar: { name: 'العربية', locale: 'ar-u-nu-latn', content: 'en', rtl: true },
  pt: { name: 'Português', locale: 'pt-BR', content: 'en' },
  fr: { name: 'Français', locale: 'fr-FR', content: 'en' },
  de: { name: 'Deutsch', locale: 'de-DE', content: 'en' },
  tr: { name: 'Türkçe', locale: 'tr-TR', content: 'en' },
  fa: { name: 'فارسی', locale: 'fa-IR-u-nu-latn', content: 'en', rtl: true },
} as const satisfies Record<string, Language>

export type LanguageCode = keyof typeof languages

export const languageCodes = Object.keys(languages) as LanguageCode[]

export const languageNames = Object.fromEntries(
  languageCodes.map(code => [code, languages[code].name]),
) as Record<LanguageCode, string>

/**
 * `hasOwn` keeps inherited names such as `toString` from passing as a language.
 */
export const isLanguageCode = (value: unknown): value is LanguageCode =>
  typeof value === 'string' && Object.hasOwn(languages, value)

export const describeLanguage = (code: LanguageCode): Language => languages[code]

/**
 * The pattern takes two-character names, so a module has to be named after its code and export its
 * dictionary under it: `./ru.ts` exports `ru`.
 */
const dictionaries = import.meta.glob<Record<string, UiDictionary>>('./??.ts')
const startTexts = import.meta.glob<StartTexts>('./??.ts', { query: '?start', import: 'default' })

const asWritten = <Texts>(code: LanguageCode, texts: Texts) =>
  describeLanguage(code).rtl ? allFromRight(texts) : texts

export async function loadDictionary(code: LanguageCode): Promise<UiDictionary> {
  const module = await dictionaries[`./${code}.ts`]!()
  return asWritten(code, module[code]!)
}

export const loadStartTexts = async (code: LanguageCode): Promise<StartTexts> =>
  asWritten(code, await startTexts[`./${code}.ts`]!())

/** The tag that dates and numbers are written with. */
export function localeOf(code: LanguageCode): string {
  // English and Russian skip the check, as the fallbacks rest on them. Without support `tg` gives
  // ru-RU and `pt` gives en-GB.
  const { locale, content } = describeLanguage(code)
  if (code === 'en' || code === 'ru' || canFormatDates(locale)) return locale
  return content === 'en' ? 'en-GB' : 'ru-RU'
}

/** Browsers also claim languages whose months they only number: "M12". */
function canFormatDates(locale: string) {
  try {
    if (Intl.DateTimeFormat.supportedLocalesOf(locale).length === 0) return false
    // Time zero falls in January or, west of Greenwich, in December; either month reveals a
    // numbered name.
    return !/^M\d/.test(new Intl.DateTimeFormat(locale, { month: 'long' }).format(0))
  } catch {
    return false
  }
}
