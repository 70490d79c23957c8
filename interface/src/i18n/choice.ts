import { isDesktopApp, systemLanguages } from '@/lib/desktop/desktop'
import { storage } from '@/lib/storage/storage'
import { isLanguageCode, type LanguageCode, loadStartTexts } from './languages'

export type LanguageSetting = 'system' | LanguageCode

const SETTING = 'velmo.language'
const OLD_SETTING = 'kiv.language'
/** "1" once a person has chosen: a code without it was only guessed by an older version. */
const CHOSEN = 'velmo.language.chosen'

export function keepSetting(setting: LanguageSetting) {
  storage.set(SETTING, setting)
  storage.set(CHOSEN, '1')
}

/** What was chosen on this device, or else what the address asks for. */
export function startSetting(): LanguageSetting {
  const stored = storage.get(SETTING) ?? storage.get(OLD_SETTING)
  if (stored === 'system') return 'system'
  if (isLanguageCode(stored)) {
    if (storage.get(CHOSEN) === '1') return stored
    storage.set(SETTING, 'system')
    return 'system'
  }
  const asked = typeof location === 'undefined' ? null : new URLSearchParams(location.search).get('lang')
  if (!isLanguageCode(asked)) return 'system'
  keepSetting(asked)
  return asked
}

export const languageOf = (setting: LanguageSetting) => (setting === 'system' ? systemLanguage() : setting)

function systemLanguage(): LanguageCode {
  if (!isDesktopApp()) return 'en'
  const codes = systemLanguages().map(locale => locale.split('-')[0]?.toLowerCase())
  return codes.find(isLanguageCode) ?? 'en'
}

/** Asks for the words while the rest of the start is still on its way. A failure shows when they are needed. */
export const askForStartLanguage = () => void loadStartTexts(languageOf(startSetting())).catch(() => {})
