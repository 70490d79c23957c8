import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { setDbErrors } from '@/lib/errors/errors'
import { createStore, useStore } from '@/lib/store'
import { useByClock } from '@/lib/today'
import { keepSetting, type LanguageSetting, languageOf, startSetting } from './choice'
import { writeDate } from './dates'
import type { UiDictionary } from './dictionary'
import { fill } from './fill'
import {
  type ContentLanguage,
  describeLanguage,
  type LanguageCode,
  loadDictionary,
  loadStartTexts,
  localeOf,
} from './languages'
import type { StartTexts } from './start-texts'

type StartI18n<Texts = StartTexts> = {
  text: Texts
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

export type I18nValue = StartI18n<UiDictionary>

/** `start` stays the same object when the rest arrives, so that nothing that stands there is drawn again. */
export const shownTexts = createStore<{ start: StartI18n; all: I18nValue | null } | null>(null)

/** Await it before the first render, so that the first picture has its words. */
export async function loadStartLanguage(): Promise<void> {
  const setting = startSetting()
  const texts = await loadStartTexts(languageOf(setting))
  // A screen opened by its address may have brought all of them meanwhile.
  if (!shownTexts.get()) shownTexts.set({ start: inLanguage(setting, texts), all: null })
}

/** Await it before any view that `useI18n` is part of. */
export async function loadAllTexts(): Promise<UiDictionary> {
  const there = shownTexts.get()?.all
  if (there) return there.text
  const setting = shownTexts.get()?.start.setting ?? startSetting()
  const text = await loadDictionary(languageOf(setting))
  const now = shownTexts.get()
  // Asked for twice, or another language was chosen meanwhile.
  if (now?.all) return now.all.text
  const all = inLanguage(setting, text)
  shownTexts.set({ start: now?.start ?? all, all })
  return text
}

let latestWish = 0

async function setLanguage(setting: LanguageSetting): Promise<boolean> {
  const wish = ++latestWish
  let text: UiDictionary
  try {
    text = await loadDictionary(languageOf(setting))
  } catch {
    return wish !== latestWish
  }
  // Chosen again while this one loaded.
  if (wish !== latestWish) return true
  keepSetting(setting)
  const all = inLanguage(setting, text)
  shownTexts.set({ start: all, all })
  return true
}

function inLanguage<Texts extends StartTexts>(setting: LanguageSetting, text: Texts): StartI18n<Texts> {
  const uiLanguage = languageOf(setting)
  const { content, rtl = false } = describeLanguage(uiLanguage)
  const locale = localeOf(uiLanguage)
  setDbErrors(text.dbErrors, time => writeDate(time, 'dayClock', locale))
  document.documentElement.lang = uiLanguage
  return {
    text,
    fill,
    language: content,
    uiLanguage,
    pushLanguage: uiLanguage === 'ar' ? 'ar' : content,
    rtl,
    setting,
    setLanguage,
    locale,
  }
}

const StartTextsContext = createContext<StartI18n | null>(null)
export const AllTextsContext = createContext<I18nValue | null>(null)

export function I18nProvider({ children }: { children: ReactNode }) {
  const shown = useStore(shownTexts)
  const zone = useByClock(() => String(new Date().getTimezoneOffset()))
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever has travelled sees all times written anew
  const start = useMemo(() => shown && { ...shown.start }, [shown?.start, zone])
  if (!shown) throw new Error('Await loadStartLanguage() before the first render')
  return (
    <StartTextsContext value={start}>
      <AllTextsContext value={shown.all}>{children}</AllTextsContext>
    </StartTextsContext>
  )
}

/** The language, with the texts that are there from the first picture on. */
export function useStartI18n(): StartI18n {
  const value = useContext(StartTextsContext)
  if (!value) throw new Error('useStartI18n belongs into an I18nProvider')
  return value
}

/** Also works outside the provider, where everything reads from left to right. */
export const useRtl = () => useContext(StartTextsContext)?.rtl ?? false
