import { useContext } from 'react'
import { setDbErrors } from '@/lib/errors/errors'
import type { UiDictionary } from './dictionary'
import { AllTextsContext, type I18nValue, shownTexts } from './start'

const early = () => new Error('Await loadAllTexts() before the first view that needs them')

/** For screens and all that loads with them. What the start brings along asks `useStartI18n`. */
export function useI18n(): I18nValue {
  const value = useContext(AllTextsContext)
  if (!value) throw early()
  return value
}

/** Some refusals have their words in sections that the start doesn't know. */
function nameRefusals() {
  const text = shownTexts.get()?.all?.text
  if (!text) return
  const { dbErrors, avatars, chat, fileView } = text
  const rate = `${chat.tooManyUploads}. ${chat.tooManyUploadsCopy}`
  const quota = `${chat.storageFull}. ${chat.storageFullCopy}`
  setDbErrors({
    ...dbErrors,
    too_many_avatars: avatars.tooMany,
    // Of the buckets, and of the file service.
    VE001: rate,
    VE002: quota,
    VE007: chat.serverFull,
    rate,
    quota,
    storage_full: `${chat.serverFull}. ${chat.serverFullCopy}`,
    infected: fileView.infectedCopy,
  })
}
shownTexts.subscribe(nameRefusals)
nameRefusals()

/** For what reads and writes numbers outside of the views. */
export const currentLocale = () => shownTexts.get()?.start.locale

/** For what fails outside of the views. */
export function currentText(): UiDictionary {
  const text = shownTexts.get()?.all?.text
  if (!text) throw early()
  return text
}
