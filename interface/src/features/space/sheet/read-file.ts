import type { SheetPage } from './cells'
import { readCsv } from './csv'
import { readXlsx } from './xlsx-read'

const ZIP = [0x50, 0x4b, 3, 4]

/** A table may come as plain text under any name. */
export const readFile = (bytes: Uint8Array, name: string): SheetPage[] =>
  /\.xls[xm]$/i.test(name) || ZIP.every((byte, at) => bytes[at] === byte)
    ? readXlsx(bytes)
    : [readCsv(new TextDecoder().decode(bytes))]
