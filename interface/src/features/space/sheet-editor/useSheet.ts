/*
 * Opens a sheet and its editor together when the component mounts, shows the save-failed notice
 * when the sheet reports itself full, and gives the sheet's save function to the leave hook.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { useSaveOnLeave } from '../useSaveOnLeave'
import { createEditor } from './editor'
import { openSheet } from './open-sheet'

/** A sheet that is open, and everything that can be done with it. */
export function useSheet(owner: string, id: string) {
  const { space } = useI18n().text
  const [{ sheet, editor }] = useState(() => {
    const sheet = openSheet(owner, id)
    return { sheet, editor: createEditor(sheet) }
  })
  const tell = useEffectEvent(() => notice(space.saveFailed, space.saveFailedCopy))
  useEffect(() => {
    sheet.onFull = () => tell()
    // The sheet may have become full before onFull was set, so its state is asked once as well.
    if (sheet.isFull()) tell()
    return sheet.hold()
  }, [sheet])
  useSaveOnLeave(owner, id, sheet.save)
  return { sheet, editor }
}
