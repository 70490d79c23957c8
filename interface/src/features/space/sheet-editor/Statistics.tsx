/*
 * Shows the name, average, count and sum of a marked range, worked out from the cell values at
 * each render. Nothing is shown during a drag or for a single cell.
 */
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { boxName, boxOf, isSingle, stats } from '../sheet/boxes'
import { display } from '../sheet/values'
import type { SheetEditing } from './editor'
import { pageOf } from './open-sheet'
import css from './SheetEditor.module.css'

/**
 * Rounds to four decimal places, so 0.1 + 0.2 shows as 0.3; NaN and the infinities give an empty
 * text.
 */
const shown = (number: number, locale: string) =>
  Number.isFinite(number) ? display(Math.round(number * 10_000) / 10_000, locale) : ''

/** Of a range, once it is drawn. */
export function Statistics({ editor }: { editor: SheetEditing }) {
  const { text, locale } = useI18n()
  const { space } = text
  const page = useStore(editor.content, pageOf)
  const { range, dragging } = useStore(editor.marked)
  if (!range || dragging) return null
  const box = boxOf(range)
  if (isSingle(box)) return null
  const { count, sum, average } = stats(page, box, editor.valueAt)
  // A null average leaves out the sum too, so that only the name and the count remain.
  const parts = [
    boxName(box),
    average !== null && `${space.average}: ${shown(average, locale)}`,
    `${space.count}: ${shown(count, locale)}`,
    average !== null && `${space.sumLabel}: ${shown(sum, locale)}`,
  ]
  return <output className={css.statistics}>{parts.filter(Boolean).join('   ')}</output>
}
