/*
 * Draws the tools for the selected cells and builds the longer menu behind the last of them. The
 * buttons for a new row or column use the current cell of the last render, to which the bar
 * subscribes; the menu commits and reads the cell at the press. The editor does the work in both
 * cases, and the bar keeps no state of its own.
 */
import { useI18n } from '@/i18n/i18n'
import { choose } from '@/lib/dialogs'
import { useStore } from '@/lib/store'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { addr } from '../sheet/cells'
import type { SheetEditing } from './editor'
import { pageOf } from './open-sheet'
import css from './SheetEditor.module.css'
import { widthOf } from './sizes'

const STEP = 32
const NARROWEST = 44
const WIDEST = 400

export function Toolbar({ editor }: { editor: SheetEditing }) {
  const { text, fill, locale } = useI18n()
  const { space } = text
  const cell = useStore(editor.content, now => now.cell)
  const name = addr(cell.col, cell.row)
  // A page without bold marks and a cell without one both count as not bold. The editor's bold
  // flips this same mark of the current cell for the whole selection, so the button shows what a
  // press will reverse.
  const bold = useStore(editor.content, now => pageOf(now).bold?.[name] ?? false)
  const openMenu = useCellMenu(editor)
  return (
    <TabStop className={css.tools}>
      <Pressable
        className={`${css.tool} ${css.black}`}
        accessibilityLabel={space.bold}
        aria-pressed={bold}
        onPress={editor.bold}
      >
        Ж
      </Pressable>
      <Pressable className={css.tool} onPress={editor.sum}>
        Σ {space.sum}
      </Pressable>
      <Pressable
        className={css.tool}
        accessibilityLabel={space.rowBelow}
        onPress={() => editor.insert('row', cell.row + 1)}
      >
        <Icon name="add" size={18} /> {space.addRow}
      </Pressable>
      <Pressable
        className={css.tool}
        accessibilityLabel={space.colRight}
        onPress={() => editor.insert('col', cell.col + 1)}
      >
        <Icon name="add" size={18} /> {space.addCol}
      </Pressable>
      <Pressable
        className={css.tool}
        accessibilityLabel={space.sortAsc}
        onPress={() => editor.sort(1, locale)}
      >
        <Icon name="swap-vertical" size={20} />
      </Pressable>
      <Pressable
        className={css.tool}
        accessibilityLabel={fill(space.cellMenu, { cell: name })}
        onPress={openMenu}
      >
        <Icon name="ellipsis-horizontal" size={20} />
      </Pressable>
    </TabStop>
  )
}

function useCellMenu(editor: SheetEditing) {
  const { text, fill, locale } = useI18n()
  const { space, common } = text
  return () => {
    editor.commit()
    // Read after the commit and kept for the open menu: its inserts, deletes and widths hold to
    // this row and column.
    const now = editor.content.get()
    const { col, row } = now.cell
    // Gives an action for the menu, so the two entries differ only in the sign of the step.
    const widen = (by: number) => () => {
      const width = widthOf(pageOf(now), col) + by
      // Keeps the width from 44 to 400: at 390 a step wider makes 422 and is cut to 400, at 60 a
      // step narrower makes 28 and is raised to 44.
      editor.setWidth(col, Math.min(Math.max(width, NARROWEST), WIDEST))
    }
    // An insert puts the new line at the index it is given. With the current row at 4, index 4
    // puts it above and 5 below; columns work alike.
    const choices: [label: string, run: () => void, danger?: boolean][] = [
      [space.rowAbove, () => editor.insert('row', row)],
      [space.rowBelow, () => editor.insert('row', row + 1)],
      [space.colLeft, () => editor.insert('col', col)],
      [space.colRight, () => editor.insert('col', col + 1)],
      [space.sortAsc, () => editor.sort(1, locale)],
      [space.sortDesc, () => editor.sort(-1, locale)],
      [space.wider, widen(STEP)],
      [space.narrower, widen(-STEP)],
      [space.clear, editor.clearCell],
      [space.delRow, () => editor.remove('row', row), true],
      [space.delCol, () => editor.remove('col', col), true],
    ]
    const rows = choices.map(([label, onPress, danger]) => ({ label, onPress, danger }))
    choose(fill(space.cellMenu, { cell: addr(col, row) }), '', rows, common.cancel)
  }
}
