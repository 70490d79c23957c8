/*
 * Turns the pages of a sheet into files and hands them to a download or to the chat. Both routes
 * take their workbook and its name from the same two helpers, so the chat gets the same kind of
 * file as a download; CSV goes only to a download.
 */
import type { SharedItem } from '@/lib/hand-off/shared'
import { safeFileName } from './files'
import type { SheetPage } from './sheet/cells'
import { writeCsv } from './sheet/csv'
import { writeXlsx } from './sheet/xlsx-write'
import { download, sendToChat } from './to-chat'

const XLSX_MIME = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
const UNNAMED = 'table'

type Pages = readonly SheetPage[]

export const xlsxName = (title: string) => `${safeFileName(title, UNNAMED)}.xlsx`

/**
 * The cast changes only the type; the bytes enter the Blob just as writeXlsx returns them.
 */
const workbook = (pages: Pages) => new Blob([writeXlsx(pages) as BlobPart], { type: XLSX_MIME })

export const downloadXlsx = (title: string, pages: Pages) => download(xlsxName(title), workbook(pages))

export const downloadCsv = (title: string, pages: Pages, page: number) =>
  download(`${safeFileName(title, UNNAMED)}.csv`, new Blob([writeCsv(pages, page)], { type: 'text/csv' }))

/** The chat reads it later, so its address stays. */
export const sheetItem = (title: string, pages: Pages): SharedItem => ({
  kind: 'file',
  path: URL.createObjectURL(workbook(pages)),
  name: xlsxName(title),
})

export const sendSheetToChat = (title: string, pages: Pages, chat?: string) =>
  sendToChat([sheetItem(title, pages)], chat)
