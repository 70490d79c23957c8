import { placeToCut } from '@/lib/text/cut'
import type { NoteBlock } from '../note/blocks'
import { isPicture, plainOf } from '../note/marks'
import { addr, extent, type SheetPage } from '../sheet/cells'

// What lists show of a document, so that they need not open it.

const LONGEST_PREVIEW = 120
const PREVIEW_ROWS = 20
const PREVIEW_COLS = 8

const cutPreview = (text: string) => text.slice(0, placeToCut(text, LONGEST_PREVIEW))

type NoteSummary = { title: string; preview: string; checks?: [done: number, total: number] }

export function noteSummary(blocks: readonly NoteBlock[]): NoteSummary {
  let title: string | undefined
  let preview = ''
  let done = 0
  let total = 0
  for (const block of blocks) {
    if (block.type === 'check') {
      total++
      if (block.done) done++
    }
    if (isPicture(block.type) || !block.text.trim()) continue
    // The rest of a long note is never seen.
    if (title === undefined) title = plainOf(block.text).trim().split('\n', 1)[0]!
    else if (preview.length <= LONGEST_PREVIEW)
      preview = `${preview} ${plainOf(block.text)}`.replace(/\s+/g, ' ').trim()
  }
  return { title: title ?? '', preview: cutPreview(preview), ...(total > 0 && { checks: [done, total] }) }
}

/** The first row with something typed in it that is no formula. */
export function sheetPreview([page]: readonly SheetPage[]): string {
  if (!page) return ''
  const { rows, cols } = extent(page)
  for (let row = 0; row < Math.min(rows, PREVIEW_ROWS); row++) {
    const texts = Array.from(
      { length: Math.min(cols, PREVIEW_COLS) },
      (_, col) => page.cells[addr(col, row)] ?? '',
    ).filter(text => text && !text.startsWith('='))
    if (texts.length) return cutPreview(texts.join(' · '))
  }
  return ''
}
