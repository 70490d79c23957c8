import { type ReactElement, useLayoutEffect, useMemo, useRef } from 'react'
import { Virtualizer, type VirtualizerHandle, type VirtualizerProps } from 'virtua'
import { HeldRow, HoldContext, useHeldRow } from './held-row'

type Given = 'bufferSize' | 'ssrCount' | 'itemSize' | 'scrollRef' | 'startMargin'

type Props<T> = Pick<VirtualizerProps<T>, Given> & {
  data: readonly T[]
  keyOf: (item: T) => string
  /** Its element has the same key. */
  children: (item: T, index: number) => ReactElement
}

/**
 * A list of which only what is near the window exists in the page, and the row with the focus, however far the list is
 * scrolled. It stands in a `TabStop`, which scrolls unless `scrollRef` says what does.
 */
export function LongList<T>({ data, keyOf, children, startMargin = 0, ...rest }: Props<T>) {
  const list = useRef<VirtualizerHandle>(null)
  const keys = useMemo(() => data.map(keyOf), [data, keyOf])
  const { hold, keepMounted, at, row } = useHeldRow(keys)

  // Rows change places while somebody moves along them: their own stays in sight. Not by the list's own
  // `scrollToIndex`: that one waits for sizes, and scrolls back whoever has gone on meanwhile.
  const held = keys[at]
  const before = useRef({ held, at })
  useLayoutEffect(() => {
    const from = before.current
    before.current = { held, at }
    const moved = held !== undefined && from.held === held && from.at !== at
    if (!moved || !row.current?.contains(document.activeElement)) return
    const view = list.current!
    const top = startMargin + view.getItemOffset(from.at) - view.scrollOffset
    if (top > -view.getItemSize(from.at) && top < view.viewportSize)
      row.current.scrollIntoView({ block: 'nearest' })
  }, [held, at, row, startMargin])

  return (
    <HoldContext value={hold}>
      <Virtualizer
        {...rest}
        startMargin={startMargin}
        ref={list}
        data={data}
        keepMounted={keepMounted}
        item={HeldRow}
      >
        {children}
      </Virtualizer>
    </HoldContext>
  )
}
