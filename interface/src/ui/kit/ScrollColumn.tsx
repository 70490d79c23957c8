import { type ReactNode, useEffect, useRef } from 'react'
import { useFocused } from '@/router/router'
import css from './ScrollColumn.module.css'

/** What scrolls in a screen or a sheet: one block under the other, in a column of readable width. */
export function ScrollColumn({ children }: { children: ReactNode }) {
  const column = useRef<HTMLDivElement>(null)
  const focused = useFocused()
  useEffect(() => {
    // Page keys scroll what has the focus, and Tab goes on from there. A control that has it keeps it.
    if (focused && document.activeElement?.contains(column.current))
      column.current!.focus({ preventScroll: true })
  }, [focused])
  return (
    <div ref={column} className={css.scroll} tabIndex={-1}>
      {children}
    </div>
  )
}
