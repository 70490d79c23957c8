import { createContext, type KeyboardEvent, type ReactNode, type RefObject, useRef } from 'react'
import css from './ScrollColumn.module.css'
import { useGround } from './use-ground'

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
  useGround(column)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears what its fields leave
    <div ref={column} className={css.scroll} tabIndex={-1} onKeyDown={walkOn}>
      <ScrollerContext value={column}>{children}</ScrollerContext>
    </div>
  )
}
