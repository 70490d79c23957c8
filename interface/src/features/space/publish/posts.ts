/*
 * Turns a document into what a channel gets: message texts, photos and, for a sheet, a workbook.
 * `postOf` chooses the way by kind and its result can be previewed at no great cost, since
 * `postItems` does the conversion of photos and the making of the file when the post is sent.
 */
import { base64ToBytes } from '@/lib/crypto/bytes'
import type { SharedItem } from '@/lib/hand-off/shared'
import { splitText } from '@/lib/text/split-text'
import type { SpaceDoc } from '../docs/bodies'
import type { Blocks } from '../note/blocks'
import { addr, extent, type SheetPage } from '../sheet/cells'
import { evaluator } from '../sheet/evaluator'
import { shownText } from '../sheet/values'
import { sheetItem, xlsxName } from '../sheet-files'
import { noteAsMessage } from '../to-chat'

/** What a document becomes in a channel. */
export type SpacePost = {
  texts: readonly string[]
  photos: readonly string[]
  /** Made only when it is sent. */
  file?: { name: string; make: () => SharedItem }
}

/** How a sheet is written. */
type SheetWords = { title: string; page: number; locale: string; more: (rows: number) => string }

const LONGEST_POST = 4000

/** Without its drawings. */
export const noteAsPost = (blocks: Blocks): SpacePost => ({
  texts: splitText(noteAsMessage(blocks), LONGEST_POST),
  photos: blocks.flatMap(({ type, uri }) => (type === 'image' && uri ? [uri] : [])),
})

const MOST_ROWS = 25
const MOST_COLS = 6

/** The beginning of one page as a table, and the whole workbook. */
export function sheetAsPost(
  pages: readonly SheetPage[],
  { title, page, locale, more }: SheetWords,
): SpacePost {
  // A page that isn't there gives way to the last: page 7 of 2 shows index 1. There must be at
  // least one page, which `postOf` checks.
  const at = pages[page] ? page : pages.length - 1
  const valueAt = evaluator(pages)
  const used = extent(pages[at]!)
  const [rows, cols] = [Math.min(used.rows, MOST_ROWS), Math.min(used.cols, MOST_COLS)]
  // A bar would end the cell and a line break the row, so both are replaced. An empty cell becomes
  // a space.
  const cell = (col: number, row: number) =>
    shownText(pages[at]!.cells[addr(col, row)] ?? '', valueAt(at, col, row), locale)
      .replaceAll('|', '¦')
      .replaceAll('\n', ' ')
      .trim() || ' '
  const table = Array.from(
    { length: rows },
    (_, row) => `| ${Array.from({ length: cols }, (_, col) => cell(col, row)).join(' | ')} |`,
  )
  const lines = title.trim() ? [`**${title.trim()}**`, ''] : []
  // The first row of the sheet serves as the table's head, with the rule right below it.
  if (rows) lines.push(table[0]!, `|${Array(cols).fill('---').join('|')}|`, ...table.slice(1))
  // Counts rows only: of 30 used rows 25 are shown and 5 announced, while columns beyond the sixth
  // are left out without a word.
  if (used.rows > rows) lines.push('', more(used.rows - rows))
  const file = { name: xlsxName(title), make: () => sheetItem(title, pages) }
  return { texts: splitText(lines.join('\n'), LONGEST_POST), photos: [], file }
}

/** Null: nothing of it can be published. */
export function postOf(doc: SpaceDoc | null, words: SheetWords): SpacePost | null {
  // A sheet with a page can be published even if its cells are empty, as the workbook still goes
  // along. A note needs a text or a photo.
  if (doc?.kind === 'sheet') return doc.pages.length ? sheetAsPost(doc.pages, words) : null
  const post = doc && noteAsPost(doc.blocks)
  return post && (post.texts.length || post.photos.length) ? post : null
}

/** An address that a chat can read. */
function photoForChat(uri: string): string {
  // A picture held as base64 in its address becomes a blob with an address of its own; other
  // addresses pass unchanged.
  const [, mime] = /^data:([^;,]+);base64,/.exec(uri) ?? []
  return mime ? URL.createObjectURL(new Blob([base64ToBytes(uri)], { type: mime })) : uri
}

/**
 * The order of the items: photos, then texts, then the file.
 */
export const postItems = ({ photos, texts, file }: SpacePost): SharedItem[] => [
  ...photos.map(uri => ({ kind: 'image' as const, path: photoForChat(uri) })),
  ...texts.map(text => ({ kind: 'text' as const, text })),
  ...(file ? [file.make()] : []),
]
