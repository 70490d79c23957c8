import { createContext, type ReactNode, useContext } from 'react'
import { isDesktopApp } from '@/lib/desktop/desktop'
import { setDbErrors } from '@/lib/errors/errors'
import { storage } from '@/lib/storage/storage'
import { createStore, useStore } from '@/lib/store'
import type { UiDictionary } from './dictionary'
import { fill } from './fill'
import {
  type ContentLanguage,
  describeLanguage,
  isLanguageCode,
  type LanguageCode,
  loadDictionary,
  localeOf,
  spokenLanguage,
} from './languages'

const SETTING = 'velmo.language'
const OLD_SETTING = 'kiv.language'
/** "1" once a person has chosen: a code without it was only guessed by an older version. */
const CHOSEN = 'velmo.language.chosen'

export type LanguageSetting = 'system' | LanguageCode

export type I18nValue = {
  text: UiDictionary
  fill: typeof fill
  /** What the server's content comes in. */
  language: ContentLanguage
  uiLanguage: LanguageCode
  pushLanguage: ContentLanguage | 'ar'
  rtl: boolean
  setting: LanguageSetting
  /** False when the language could not be loaded; the present one then stays. */
  setLanguage(setting: LanguageSetting): Promise<boolean>
  locale: string
}

const current = createStore<I18nValue | null>(null)

/** Await it before the first render, so that the first picture has its words. */
export async function loadStartLanguage(): Promise<void> {
  const setting = startSetting()
  show(setting, await loadDictionary(languageOf(setting)))
}

let latestWish = 0

async function setLanguage(setting: LanguageSetting): Promise<boolean> {
  const wish = ++latestWish
  let text: UiDictionary
  try {
    text = await loadDictionary(languageOf(setting))
  } catch {
    return false
  }
  // Chosen again while this one loaded.
  if (wish !== latestWish) return true
  choose(setting)
  show(setting, text)
  return true
}

function choose(setting: LanguageSetting) {
  storage.set(SETTING, setting)
  storage.set(CHOSEN, '1')
}

function startSetting(): LanguageSetting {
  const stored = storage.get(SETTING) ?? storage.get(OLD_SETTING)
  if (stored === 'system') return 'system'
  if (isLanguageCode(stored)) {
    if (storage.get(CHOSEN) === '1') return stored
    storage.set(SETTING, 'system')
    return 'system'
  }
  const asked = typeof location === 'undefined' ? null : new URLSearchParams(location.search).get('lang')
  if (!isLanguageCode(asked)) return 'system'
  choose(asked)
  return asked
}

const languageOf = (setting: LanguageSetting) => (setting === 'system' ? systemLanguage() : setting)

function systemLanguage(): LanguageCode {
  if (!isDesktopApp()) return 'en'
  const codes = (navigator.languages ?? []).map(locale => locale.split('-')[0]?.toLowerCase())
  return codes.find(isLanguageCode) ?? 'en'
}

function show(setting: LanguageSetting, text: UiDictionary) {
  const uiLanguage = languageOf(setting)
  const { content, rtl = false } = describeLanguage(uiLanguage)
  setDbErrors(text.dbErrors)
  document.documentElement.lang = uiLanguage
  current.set({
    text,
    fill,
    language: content,
    uiLanguage,
    pushLanguage: uiLanguage === 'ar' ? 'ar' : content,
    rtl,
    setting,
    setLanguage,
    locale: localeOf(spokenLanguage(uiLanguage)),
  })
}

const I18nContext = createContext<I18nValue | null>(null)

export function I18nProvider({ children }: { children: ReactNode }) {
  const value = useStore(current)
  if (!value) throw new Error('Await loadStartLanguage() before the first render')
  return <I18nContext value={value}>{children}</I18nContext>
}

export function useI18n(): I18nValue {
  const value = useContext(I18nContext)
  if (!value) throw new Error('useI18n должен вызываться внутри I18nProvider')
  return value
}

/** Also works outside the provider, where everything reads from left to right. */
export const useRtl = () => useContext(I18nContext)?.rtl ?? false
