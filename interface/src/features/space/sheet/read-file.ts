import type { SheetPage } from './cells'
import { readCsv } from './csv'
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

/** A table may come as plain text under any name. */
export const readFile = (bytes: Uint8Array, name: string): SheetPage[] =>
  /\.xls[xm]$/i.test(name) || startsWith(bytes, ...ZIP) ? readXlsx(bytes) : [readCsv(textOf(bytes))]
