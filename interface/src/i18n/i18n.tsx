import { createContext, type ReactNode, useContext } from 'react'
import { setDbErrors } from '@/lib/errors/errors'
import { createStore, useStore } from '@/lib/store'
import { keepSetting, type LanguageSetting, languageOf, startSetting } from './choice'
import type { UiDictionary } from './dictionary'
import { fill } from './fill'
import {
  type ContentLanguage,
  describeLanguage,
  type LanguageCode,
  loadDictionary,
  localeOf,
  spokenLanguage,
} from './languages'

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
  keepSetting(setting)
  show(setting, text)
  return true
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

/** For what fails outside of the views; a view asks `useI18n`. */
export const currentText = (): UiDictionary => current.get()!.text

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
