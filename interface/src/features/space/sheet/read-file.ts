import type { SheetPage } from './cells'
import { readCsv, separatorOf } from './csv'
import { readTyped, thousandsSign } from './typed-number'
import { readXlsx } from './xlsx-read'

const ZIP = [0x50, 0x4b, 3, 4]

const startsWith = (bytes: Uint8Array, ...start: number[]) => start.every((byte, at) => bytes[at] === byte)

function textOf(bytes: Uint8Array): string {
  if (startsWith(bytes, 0xff, 0xfe)) return new TextDecoder('utf-16le').decode(bytes)
  if (startsWith(bytes, 0xfe, 0xff)) return new TextDecoder('utf-16be').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    // Either broken in places, or not UTF-8: spreadsheet programs on a Russian Windows write Windows-1251.
    const text = new TextDecoder().decode(bytes)
    const foreign = text.replace(/[\0-\x7F]+/g, '')
    const good = foreign.replaceAll('\uFFFD', '').length
    return foreign.length - good > good ? new TextDecoder('windows-1251').decode(bytes) : text
  }
}

/** Between semicolons a sign alone is a decimal one, and so is a point between commas. */
function thousandsIn(text: string, locale?: string) {
  const separator = separatorOf(text)
  const sign = thousandsSign(locale)
  return separator === '\t' || separator === sign ? sign : null
}

function readTable(text: string, locale?: string): SheetPage {
  const page = readCsv(text)
  const thousands = thousandsIn(text, locale)
  for (const key in page.cells) page.cells[key] = readTyped(page.cells[key]!, thousands)
  return page
}

/** A table may come as plain text under any name, with the numbers of the person's language. */
export const readFile = (bytes: Uint8Array, name: string, locale?: string): SheetPage[] =>
  /\.xls[xm]$/i.test(name) || startsWith(bytes, ...ZIP) ? readXlsx(bytes) : [readTable(textOf(bytes), locale)]
