import type { SheetPage } from './cells'
import { readCsv } from './csv'
import { readXlsx } from './xlsx-read'

export const readFile = (bytes: Uint8Array, name: string): SheetPage[] =>
  /\.csv$/i.test(name) ? [readCsv(new TextDecoder().decode(bytes))] : readXlsx(bytes)
