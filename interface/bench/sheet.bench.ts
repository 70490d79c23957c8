/*
 * Times formula evaluation, and the writing and reading of one large page as a workbook and as
 * CSV. Pages are built from one text function per column, and the timer gives the best of three
 * runs in milliseconds. The pages, the workbook bytes and the CSV text are all made before the
 * first timer starts, so no row pays for its own input.
 */
import { performance } from 'node:perf_hooks'
import { addr, type SheetPage } from '@/features/space/sheet/cells'
import { readCsv, writeCsv } from '@/features/space/sheet/csv'
import { evaluator } from '@/features/space/sheet/evaluator'
import { readXlsx } from '@/features/space/sheet/xlsx-read'
import { writeXlsx } from '@/features/space/sheet/xlsx-write'

const ROWS = 5000

/**
 * Takes synchronous work only: a promise would be timed up to its return, not its end.
 */
function time(run: () => void): number {
  const runs = Array.from({ length: 3 }, () => {
    const start = performance.now()
    run()
    return performance.now() - start
  })
  return Math.min(...runs)
}

/**
 * The column functions count rows from 1, as formulas do, while `addr` gets them from 0.
 */
function page(rows: number, columns: ((row: number) => string)[]): SheetPage {
  const cells: SheetPage['cells'] = {}
  for (let row = 1; row <= rows; row++)
    for (const [col, text] of columns.entries()) cells[addr(col, row - 1)] = text(row)
  return { name: 'One', cells }
}

/** Asks for each cell of the second column, the last first. */
function compute(sheet: SheetPage) {
  const valueAt = evaluator([sheet])
  for (let row = ROWS - 1; row >= 0; row--) valueAt(0, 1, row)
}

export default async function measure() {
  // Row 3 holds =SUM(A$1:A3), which is 6.
  const totals = page(ROWS, [String, row => `=SUM(A$1:A${row})`])
  // Row 3 holds =B2+A3, so the last cell, asked for first, rests on every row above it.
  const chain = page(ROWS, [String, row => (row > 1 ? `=B${row - 1}+A${row}` : '=A1')])
  const large = page(20_000, [
    ...Array.from({ length: 5 }, (_, col) => (row: number) => String(row * 1.5 + col)),
    ...Array.from({ length: 5 }, (_, col) => (row: number) => `Text ${col} of row ${row}`),
  ])
  const bytes = writeXlsx([large])
  const csv = writeCsv([large], 0)
  return [
    {
      name: '5,000 running totals, each over its whole column',
      value: time(() => compute(totals)),
      unit: 'ms',
    },
    { name: '5,000 running totals, each over the one above', value: time(() => compute(chain)), unit: 'ms' },
    { name: 'write a workbook of 200,000 cells', value: time(() => writeXlsx([large])), unit: 'ms' },
    { name: 'read a workbook of 200,000 cells', value: time(() => readXlsx(bytes)), unit: 'ms' },
    { name: 'write 200,000 cells as CSV', value: time(() => writeCsv([large], 0)), unit: 'ms' },
    { name: 'read 200,000 cells from CSV', value: time(() => readCsv(csv)), unit: 'ms' },
  ]
}
