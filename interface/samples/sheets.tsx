/*
 * Puts the toolbar, the edit bar, the grid and the statistics of a spreadsheet around one editor.
 * They share no props besides it, so what one part changes reaches the others through the editor's
 * store.
 */
import { type CSSProperties, useState } from 'react'
import { KINDS } from '@/features/space/docs/kinds'
import { EditBar } from '@/features/space/sheet-editor/EditBar'
import { createEditor } from '@/features/space/sheet-editor/editor'
import { Grid } from '@/features/space/sheet-editor/Grid'
import { A1, type SheetNow } from '@/features/space/sheet-editor/open-sheet'
import { Statistics } from '@/features/space/sheet-editor/Statistics'
import { Toolbar } from '@/features/space/sheet-editor/Toolbar'
import { createStore } from '@/lib/store'
import css from './sheets.module.css'

export const title = 'Sheets: the grid with its bars'

/**
 * The prices mix a decimal comma and a decimal point. Where both are read as numbers, the totals
 * are 1.5 × 4 = 6 and 0.99 × 12 = 11.88, and the sum is 17.88. B5 multiplies a word, and A6 is
 * written from right to left.
 */
const cells = {
  ...{ A1: 'Item', B1: 'Price', C1: 'Count', D1: 'Total' },
  ...{ A2: 'Bread', B2: '1,5', C2: '4', D2: '=B2*C2' },
  ...{ A3: 'Milk, fresh from the farm', B3: '0.99', C3: '12', D3: '=B3*C3' },
  ...{ A4: 'Sum', D4: '=SUM(D2:D3)', A5: 'Not a number', B5: '=A2*2', A6: 'شاي' },
}
const bold = { A1: true, B1: true, C1: true, D1: true } as const

const first: SheetNow = {
  title: '',
  pages: [{ name: 'Sheet1', cells, bold, widths: { 0: 140 } }],
  at: 0,
  cell: A1,
  draft: null,
}

export default function Sheets() {
  // The function form builds the store and the editor on mount and not on each render, which would
  // throw away what was typed.
  const [editor] = useState(() => {
    const content = createStore(first)
    return createEditor({ content, change: content.set })
  })
  return (
    <div className={css.sheet} style={{ '--sheet': KINDS.sheet.tint } as CSSProperties}>
      <Toolbar editor={editor} />
      <EditBar editor={editor} />
      <Grid editor={editor} />
      <Statistics editor={editor} />
    </div>
  )
}
