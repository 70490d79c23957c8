import {
  type CSSProperties,
  type Dispatch,
  Fragment,
  type ReactElement,
  type ReactNode,
  type Ref,
  type RefObject,
  type SetStateAction,
  useCallback,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { Virtualizer, type VirtualizerHandle, type VirtualizerProps } from 'virtua'
import { later } from '@/lib/timers'
import { useScrollbarInset } from '@/theme/scrollbar-inset'
import { HeldRow, HoldContext, useHeldRow } from '@/ui/kit/held-row'
import { rowsInView } from '@/ui/kit/rows-in-view'
import { TabStop } from '@/ui/kit/TabStop'
import { FEED_LANE_MAX, isWideLane, LaneWidth } from './lane'
import { createPlace, type Place, type Room } from './list-place'
import { nextStage } from './list-stages'
import css from './MessageList.module.css'

export type MessageListHandle = {
  /** Position 1 puts the row under the header, 0.5 in the middle, 0 above the composer. */
  toRow(key: string, position: number): void
  toNewest(smooth: boolean): void
  /** That row keeps its place while all rows get other heights, until somebody scrolls. */
  stay(key: string): void
  /** How far the newest end is. */
  offset(): number
  by(px: number): void
  /** 1: up, to what is older. */
  page(step: number): void
}

type Props<Row> = {
  ref?: Ref<MessageListHandle>
  /** Newest first. */
  rows: readonly Row[]
  keyOf(row: Row): string
  /** Draws a row. Another function draws all rows anew. */
  children(row: Row): ReactElement
  room?: Room
  /** A channel's posts. */
  feed?: boolean
  /** Stands at the far end, in a line of fixed height. */
  older?: ReactNode
  /** A row has the finger. */
  locked?: boolean
  onScroll?(offset: number): void
  /** Little is left above. */
  onOldest?(): void
  /** Little is left below. Only where newer rows can still be asked for: then nothing holds on to that end. */
  onNewest?(): void
  /** The rows that can be read now, oldest first: told when the list comes to rest. */
  onView?(rows: readonly Row[]): void
}

/** Scrolling, new rows and rows that grow follow each other faster than that. */
const RESTS_AFTER_MS = 150

const PADDING = 16
const NO_ROOM: Room = { top: 0, bottom: 0 }
const OLDER_HEIGHT = 52

/** Rows can be pressed while the list moves: in a lively chat it always does. */
function Rows({ style, ...rest }: { ref?: Ref<HTMLDivElement>; style: CSSProperties; children: ReactNode }) {
  return <div {...rest} className={css.rows} style={{ ...style, pointerEvents: undefined }} />
}

type VirtualProps<Row> = VirtualizerProps<Row> & {
  ref: RefObject<VirtualizerHandle | null>
  keys: readonly string[]
}

function VirtualRows<Row>({ keys, ...rest }: VirtualProps<Row>) {
  const { hold, keepMounted } = useHeldRow(keys)
  return (
    <HoldContext value={hold}>
      <Virtualizer {...rest} as={Rows} item={HeldRow} keepMounted={keepMounted} />
    </HoldContext>
  )
}

/** The list hides each row until it knows its size. */
function isMeasured(box: HTMLElement) {
  const rows = [...box.querySelectorAll<HTMLElement>(`.${css.rows} > *`)]
  return rows.length > 0 && rows.every(row => row.style.opacity !== '0')
}

/** Whether the page holds all rows of this part: those that a scroll brings in are drawn a little later. */
function isFilled(box: HTMLElement) {
  const rows = box.querySelector<HTMLElement>(`.${css.rows}`)!
  const [first, last] = [rows.firstElementChild, rows.lastElementChild] as (HTMLElement | null)[]
  if (!first || !last) return false
  const top = box.scrollTop - rows.offsetTop
  const end = Math.min(rows.offsetHeight, top + box.clientHeight)
  return first.offsetTop <= Math.max(0, top) && last.offsetTop + last.offsetHeight >= end - 1
}

/** Follows how wide messages may get. */
function useLane(box: RefObject<HTMLElement | null>, setLane: Dispatch<SetStateAction<number>>) {
  useLayoutEffect(() => {
    const element = box.current!
    const measure = () => {
      const { offsetWidth, clientWidth } = element
      // The scrollbar stands in the margin.
      const end = Math.max(4, PADDING - (offsetWidth - clientWidth))
      element.style.setProperty('--end', `${end}px`)
      const next = Math.max(0, clientWidth - PADDING - end)
      setLane(lane => (Math.abs(next - lane) > 1 ? next : lane))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [box, setLane])
}

type Shown<Row> = { rows: readonly Row[]; shift: boolean; age: number }

/** The rows in the page, brought to those wanted in stages, all within one picture. */
function useStages<Row>(wanted: readonly Row[], keyOf: (row: Row) => string, place: Place) {
  const [shown, show] = useState<Shown<Row>>({ rows: wanted, shift: false, age: 0 })
  useLayoutEffect(() => {
    if (shown.rows === wanted) return
    const stage = shown.shift
      ? { rows: wanted, shift: false }
      : nextStage(shown.rows, wanted, keyOf, place.expect(wanted.map(keyOf)))
    // With nothing left of them, their sizes are worth nothing either.
    show(stage ? { ...stage, age: shown.age } : { rows: wanted, shift: false, age: shown.age + 1 })
  }, [shown, wanted, keyOf, place])
  return shown
}

/** The messages of a chat: only those in view are in the page, and whatever changes, the reader's place doesn't. */
export function MessageList<Row>({
  ref,
  rows,
  keyOf,
  children,
  room = NO_ROOM,
  older,
  ...props
}: Props<Row>) {
  const { locked, feed = false, onScroll, onOldest, onNewest, onView } = props
  const box = useRef<HTMLDivElement>(null)
  const list = useRef<VirtualizerHandle>(null)
  const [width, setWidth] = useState(0)
  const lane = feed && isWideLane(width) ? Math.min(width, FEED_LANE_MAX) : width
  const [place] = useState(createPlace)
  const shown = useStages(
    useMemo(() => rows.toReversed(), [rows]),
    keyOf,
    place,
  )
  const keys = useMemo(() => shown.rows.map(keyOf), [shown, keyOf])
  const start = room.top + PADDING + (older ? OLDER_HEIGHT : 0)
  const goesOn = onNewest !== undefined
  useScrollbarInset(box, room)
  useImperativeHandle(ref, () => place, [place])

  const tellView = useEffectEvent(() => {
    const { scrollTop, clientHeight } = box.current!
    const [from, to] = [scrollTop + room.top, scrollTop + clientHeight - room.bottom]
    onView?.(rowsInView(list.current!, keys.length, start, from, to).map(row => shown.rows[row]!))
  })
  const stopResting = useRef(() => {})
  useEffect(() => () => stopResting.current(), [])
  const rest = useEffectEvent(() => {
    stopResting.current()
    stopResting.current = later(RESTS_AFTER_MS, tellView)
  })

  const look = useEffectEvent(() => {
    const { scrollTop, clientHeight, dataset } = box.current!
    if (dataset.settled === undefined) return
    rest()
    onScroll?.(place.offset())
    if (scrollTop < clientHeight / 2) onOldest?.()
    if (place.offset() < clientHeight / 2) onNewest?.()
  })

  useLayoutEffect(() => {
    place.drawn({ box: box.current!, list: list.current!, keys, start, room, goesOn })
    look()
  }, [place, keys, start, room, goesOn])
  // After the list has asked for its place: what this writes would have the page laid out once more.
  useLane(box, setWidth)

  useLayoutEffect(() => {
    const element = box.current!
    const scrolled = () => {
      place.scrolled()
      look()
    }
    element.addEventListener('scroll', scrolled)
    return () => element.removeEventListener('scroll', scrolled)
  }, [place])

  /** Answers whether the list has found its place, and shows it then. */
  const [arrive] = useState(() => () => {
    const element = box.current!
    if (element.dataset.settled !== undefined) return true
    if (!place.keep() || !isMeasured(element)) return false
    element.dataset.settled = ''
    place.arrive(true)
    return true
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: new rows have to find their place as well
  useLayoutEffect(() => {
    delete box.current!.dataset.settled
    place.arrive(false)
    let frame = requestAnimationFrame(function begin() {
      if (arrive()) look()
      else frame = requestAnimationFrame(begin)
    })
    return () => cancelAnimationFrame(frame)
  }, [place, shown.age])
  const [resized] = useState(() => () => {
    place.keep()
    // What shrinks brings others into view, and nothing has to scroll for that.
    if (box.current?.dataset.settled !== undefined) return rest()
    // Rows are measured just before the page is painted: a list that stands by then is in that picture.
    queueMicrotask(() => {
      if (box.current && isFilled(box.current)) arrive()
    })
  })

  const draw = useCallback(
    (row: Row) => <Fragment key={keyOf(row)}>{children(row)}</Fragment>,
    [keyOf, children],
  )
  return (
    <TabStop
      scrolls
      start="last"
      ref={box}
      className={css.list}
      style={{ '--lane': `${lane}px`, scrollPadding: `${room.top}px 0 ${room.bottom}px` } as CSSProperties}
      data-locked={locked || undefined}
    >
      <div className={css.start} style={{ height: start, paddingTop: room.top + PADDING }}>
        {older}
      </div>
      <LaneWidth value={lane}>
        <VirtualRows
          key={shown.age}
          keys={keys}
          ref={list}
          data={shown.rows}
          shift={shown.shift}
          startMargin={start}
          onResize={resized}
          onScrollEnd={place.rested}
        >
          {draw}
        </VirtualRows>
      </LaneWidth>
      <div className={css.end} style={{ height: room.bottom + PADDING }} />
    </TabStop>
  )
}
