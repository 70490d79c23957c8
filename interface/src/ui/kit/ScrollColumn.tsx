import { createContext, type KeyboardEvent, type ReactNode, type RefObject, useEffect, useRef } from 'react'
import { useFocused } from '@/router/router'
import css from './ScrollColumn.module.css'

/** What a long list inside has to watch. */
export const ScrollerContext = createContext<RefObject<HTMLElement | null> | null>(null)

/** From a search field into what it found. */
export function walkOn(event: KeyboardEvent<HTMLElement>) {
  const { target, key, currentTarget } = event
  if (
    event.defaultPrevented ||
    key !== 'ArrowDown' ||
    !(target instanceof HTMLInputElement) ||
    target.enterKeyHint !== 'search'
  )
    return
  const rows = currentTarget.querySelector<HTMLElement>('[data-long]')
  if (!rows) return
  event.preventDefault()
  rows.focus()
}

/** What scrolls in a screen or a sheet: one block under the other, in a column of readable width. */
export function ScrollColumn({ children }: { children: ReactNode }) {
  const column = useRef<HTMLDivElement>(null)
  const focused = useFocused()
  useEffect(() => {
    // Page keys scroll what has the focus, and Tab goes on from there. A control that has it keeps it.
    const { activeElement } = document
    // What was pressed to come here keeps it for a moment, though it is covered.
    const isFree = activeElement?.contains(column.current) || activeElement?.closest('[inert]')
    if (focused && isFree) column.current!.focus({ preventScroll: true })
  }, [focused])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears what its fields leave
    <div ref={column} className={css.scroll} tabIndex={-1} onKeyDown={walkOn}>
      <ScrollerContext value={column}>{children}</ScrollerContext>
    </div>
  )
}
