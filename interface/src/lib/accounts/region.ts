/*
 * Takes a country code from the device's languages, reports it to the backend, and turns such
 * codes into names to show. A name is looked for in the table first, then in Intl, and the bare
 * code is the last resort.
 */
import { backendClient } from '@/lib/backend/client'
import { systemLanguages } from '@/lib/desktop/desktop'

type Names = { ru: string; kk: string; en: string }

const names: Record<string, Names> = {
  KZ: { ru: 'Казахстан', kk: 'Қазақстан', en: 'Kazakhstan' },
  RU: { ru: 'Россия', kk: 'Ресей', en: 'Russia' },
  BY: { ru: 'Беларусь', kk: 'Беларусь', en: 'Belarus' },
  UZ: { ru: 'Узбекистан', kk: 'Өзбекстан', en: 'Uzbekistan' },
  KG: { ru: 'Киргизия', kk: 'Қырғызстан', en: 'Kyrgyzstan' },
  TJ: { ru: 'Таджикистан', kk: 'Тәжікстан', en: 'Tajikistan' },
  AM: { ru: 'Армения', kk: 'Армения', en: 'Armenia' },
  AZ: { ru: 'Азербайджан', kk: 'Әзірбайжан', en: 'Azerbaijan' },
  GE: { ru: 'Грузия', kk: 'Грузия', en: 'Georgia' },
  UA: { ru: 'Украина', kk: 'Украина', en: 'Ukraine' },
  TR: { ru: 'Турция', kk: 'Түркия', en: 'Türkiye' },
  DE: { ru: 'Германия', kk: 'Германия', en: 'Germany' },
  US: { ru: 'США', kk: 'АҚШ', en: 'United States' },
  AE: { ru: 'ОАЭ', kk: 'БАӘ', en: 'UAE' },
  TH: { ru: 'Таиланд', kk: 'Таиланд', en: 'Thailand' },
}

/**
 * A locale's region may also be three digits, as in es-419; such a one is passed over for the next
 * language's.
 */
const isCode = (code: string | undefined) => /^[A-Za-z]{2}$/.test(code ?? '')

/** The country that the device is set to. */
export function deviceRegion(): string | null {
  try {
    // A malformed language tag makes Intl.Locale throw, and then the whole answer is null.
    const codes = systemLanguages().map(language => new Intl.Locale(language).region)
    return codes.find(isCode)?.toUpperCase() ?? null
  } catch {
    return null
  }
}

export async function reportRegion() {
  const region = deviceRegion()
  if (region && backendClient) await backendClient.rpc('set_region', { p_region: region })
}

function systemName(code: string, language: string): string | undefined {
  try {
    // Throws a RangeError for a malformed code or language, hence the catch.
    return new Intl.DisplayNames([language], { type: 'region' }).of(code)
  } catch {
    return undefined
  }
}

export function regionName(code: string | null | undefined, language: string): string | null {
  if (!code) return null
  // A plain lookup would also find inherited members, such as "constructor".
  const known = Object.hasOwn(names, code) ? names[code] : undefined
  // For KZ, "kk" gives the Kazakh name and "de" the English one, since the table comes before
  // Intl.
  return known?.[language as keyof Names] ?? known?.en ?? systemName(code, language) ?? code
}
