import {
  createContext,
  type ReactElement,
  type Ref,
  useContext,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import {
  type CustomItemComponentProps,
  Virtualizer,
  type VirtualizerHandle,
  type VirtualizerProps,
} from 'virtua'
import { StopContext } from './stop-context'

/** So many rows on each side of the one with the focus stay with it: the next keys lead there. */
const BESIDE = 2

const around = (at: number, length: number) =>
  Array.from({ length: 2 * BESIDE + 1 }, (_, i) => at - BESIDE + i).filter(i => i >= 0 && i < length)

const HoldContext = createContext<(index: number, row: HTMLElement) => void>(() => {})

/** A row that hasn't been measured is only transparent: hidden ones can't take the focus. */
function Row({ ref, index, style, children }: CustomItemComponentProps) {
  const hold = useContext(HoldContext)
  const { visibility, ...place } = style
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears of the focus in it
    <div
      ref={ref as Ref<HTMLDivElement>}
      style={visibility === 'hidden' ? { ...place, opacity: 0 } : place}
      onFocus={event => hold(index, event.currentTarget)}
    >
      {children}
    </div>
  )
}

type Given = 'bufferSize' | 'ssrCount' | 'itemSize' | 'scrollRef' | 'startMargin'

type Props<T> = Pick<VirtualizerProps<T>, Given> & {
  ref?: Ref<VirtualizerHandle>
  data: readonly T[]
  keyOf: (item: T) => string
  /** Its element has the same key. */
  children: (item: T, index: number) => ReactElement
}

/**
 * A list of which only what is near the window exists in the page, and the row with the focus, however far the list is
 * scrolled. It stands in a `TabStop`, which scrolls unless `scrollRef` says what does.
 */
export function LongList<T>({ ref, data, keyOf, children, startMargin = 0, ...rest }: Props<T>) {
  const list = useRef<VirtualizerHandle>(null)
  useImperativeHandle(ref, () => list.current!)
  const stop = useContext(StopContext)
  const [held, setHeld] = useState<string>()
  const heldRow = useRef<HTMLElement>(null)
  const latest = useRef({ data, keyOf })
  const [hold] = useState(() => (index: number, row?: HTMLElement) => {
    const { data, keyOf } = latest.current
    if (row) heldRow.current = row
    if (data[index] !== undefined) setHeld(keyOf(data[index]))
  })
  const at = held === undefined ? -1 : data.findIndex(item => keyOf(item) === held)

  useLayoutEffect(() => {
    latest.current = { data, keyOf }
  })
  useLayoutEffect(() => {
    if (!stop) return
    stop.reach = end => flushSync(() => hold(end === 'first' ? 0 : latest.current.data.length - 1))
    return () => void delete stop.reach
  }, [stop, hold])

  // Rows change places while somebody moves along them: their own stays in sight.
  const before = useRef(at)
  useLayoutEffect(() => {
    const from = before.current
    before.current = at
    const moved = from >= 0 && at >= 0 && from !== at
    if (!moved || !heldRow.current?.contains(document.activeElement)) return
    const view = list.current!
    const top = startMargin + view.getItemOffset(from) - view.scrollOffset
    if (top > -view.getItemSize(from) && top < view.viewportSize) view.scrollToIndex(at, { align: 'nearest' })
  }, [at, startMargin])

  return (
    <HoldContext value={hold}>
      <Virtualizer
        {...rest}
        startMargin={startMargin}
        ref={list}
        data={data}
        keepMounted={at < 0 ? undefined : around(at, data.length)}
        item={Row}
      >
        {children}
      </Virtualizer>
    </HoldContext>
  )
}
