/*
 * Draws a parsed table block as an HTML table that can scroll sideways: the first row becomes the
 * head, the others the body, and each cell's leaves go through Runs with the reading state of the
 * whole document.
 */
import type { RichBlock } from '@/lib/text/rich-doc'
import { type Reading, Runs } from './Runs'
import { SideScroller } from './SideScroller'
import css from './text.module.css'

type Table = Extract<RichBlock, { kind: 'table' }>

export function RichTable({ table, reading }: { table: Table; reading: Reading }) {
  const row = (cells: Table['rows'][number], Cell: 'th' | 'td') =>
    cells.map((leaves, column) => (
      <Cell key={column} style={{ textAlign: table.align[column] ?? undefined }}>
        <Runs leaves={leaves} reading={reading} />
      </Cell>
    ))
  // A table without rows still gets a head row, only without cells.
  const [header = [], ...rows] = table.rows
  return (
    <SideScroller>
      <table className={css.table} dir={table.dir ?? undefined}>
        <thead>
          <tr>{row(header, 'th')}</tr>
        </thead>
        <tbody>
          {rows.map((cells, index) => (
            <tr key={index}>{row(cells, 'td')}</tr>
          ))}
        </tbody>
      </table>
    </SideScroller>
  )
}
