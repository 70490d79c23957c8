import { type KeyboardEvent, type ReactElement, type ReactNode, useMemo, useState } from 'react'
import { Virtualizer } from 'virtua'
import { ListSeparator } from './ListGroup'
import css from './LongList.module.css'

const FIRST_ROWS = 14

type Props<Row> = {
  rows: readonly Row[]
  /** Draws a row; its key is the row's own. */
  children: (row: Row) => ReactElement
  /** Scroll with the rows: a search, what can be added, a note. */
  head?: ReactNode
  tail?: ReactNode
  /** Where the separators begin. */
  inset?: number
}

const HEAD = Symbol('head')
const TAIL = Symbol('tail')

const controlOf = (item: Element | null | undefined) =>
  item?.querySelector<HTMLElement>('input, textarea, [tabindex="0"]')

/** Up and down go from row to row, and from a search into what it found. */
function walk(event: KeyboardEvent<HTMLElement>) {
  const step = { ArrowUp: 'previousElementSibling', ArrowDown: 'nextElementSibling' } as const
  const way = step[event.key as keyof typeof step]
  const target = event.target as HTMLElement
  if (
    !way ||
    event.defaultPrevented ||
    event.altKey ||
    event.metaKey ||
    target.matches('textarea, [role="slider"]')
  )
    return
  const next = controlOf(target.closest('[data-item]')?.parentElement?.[way])
  if (!next) return
  event.preventDefault()
  next.focus()
}

/**
 * Rows by the thousand, of which only those in view exist in the page. Stands right in a `Screen` or a sheet's form,
 * which scroll it.
 */
export function LongList<Row>({ rows, children, head, tail, inset }: Props<Row>) {
  const items = useMemo(() => [HEAD, ...rows, TAIL], [rows])
  const [focused, setFocused] = useState(0)

  function draw(item: Row | symbol, i: number) {
    const place = { 'data-item': true, onKeyDown: walk, onFocus: () => setFocused(i) }
    if (item === HEAD)
      return (
        <div key="head" className={head ? css.head : ''} {...place}>
          {head}
        </div>
      )
    if (item === TAIL)
      return (
        <div key="tail" className={tail ? css.tail : ''} {...place}>
          {tail}
        </div>
      )
    const row = children(item as Row)
    return (
      <div
        key={`row ${row.key}`}
        className={css.row}
        data-first={i === 1 || undefined}
        data-last={i === rows.length || undefined}
        {...place}
      >
        {i > 1 && <ListSeparator inset={inset} />}
        {row}
      </div>
    )
  }
  return (
    // What has the focus stays, however far one scrolls: the keyboard would be lost with it.
    <Virtualizer data={items} keepMounted={[0, focused]} ssrCount={FIRST_ROWS}>
      {draw}
    </Virtualizer>
  )
}
