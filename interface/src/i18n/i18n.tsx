import { useContext } from 'react'
import type { UiDictionary } from './dictionary'
import { AllTextsContext, type I18nValue, shownTexts } from './start'

const early = () => new Error('Await loadAllTexts() before the first view that needs them')

/** For screens and all that loads with them. What the start brings along asks `useStartI18n`. */
export function useI18n(): I18nValue {
  const value = useContext(AllTextsContext)
  if (!value) throw early()
  return value
}

/** For what reads and writes numbers outside of the views. */
export const currentLocale = () => shownTexts.get()?.start.locale

/** For what fails outside of the views. */
export function currentText(): UiDictionary {
  const text = shownTexts.get()?.all?.text
  if (!text) throw early()
  return text
}
