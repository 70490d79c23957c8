import { createChanging } from './changing'
import { createPages } from './pages'
import { createSelecting, type EditedSheet } from './selecting'

/** What can be done with a sheet that is on the screen. */
export function createEditor(sheet: EditedSheet) {
  const cells = createSelecting(sheet)
  return { ...cells, ...createChanging(sheet, cells), ...createPages(sheet, cells) }
}

export type SheetEditing = ReturnType<typeof createEditor>
