import type { UiDictionary } from '@/i18n/dictionary'
import { askConfirm } from '@/lib/dialogs'
import { isDangerous } from './names'

/** Runs at once, or after a warning where a file may start a program. */
export function unlessDangerous(name: string, { fileView, common }: UiDictionary, run: () => void) {
  if (!isDangerous(name)) return run()
  const anyway = { label: fileView.openAnyway, danger: true, onPress: run }
  askConfirm(fileView.dangerTitle, fileView.dangerCopy, anyway, common.cancel)
}
