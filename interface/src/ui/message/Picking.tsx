import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { later } from '@/lib/timers'
import { pickerIndent } from '@/ui/chat/metrics'
import { measureNode } from '@/ui/kit/measure'
import type { BubbleProps } from './bubble-props'
import { InlineReactions } from './InlineReactions'
import css from './Picking.module.css'
import { isTall } from './use-gestures'

const COMPACT_BELOW = 360
const AVATAR_COLUMN = 34
/** The height of the reactions and some air. */
const FLOATING = 64
/** By then a panel that the menu has closed leaves the chat its room. */
const SETTLED_AFTER_MS = 34

/** How far it has been moved by now; both rise together. */
const liftOf = (line: HTMLElement) => Number.parseFloat(getComputedStyle(line).transform.split(',')[5] ?? '0')

type ElementRef = RefObject<HTMLElement | null>

type Props = BubbleProps & {
  row: ElementRef
  bubble: ElementRef
  own: boolean
  /** The chat's width. */
  chat: number
  /** How far down the row its menu was asked for. */
  pressedAt: RefObject<number>
}

/** The reactions to choose from, above a picked message or floating over a tall one. */
export function PickReactions({ row, bubble, own, chat, pressedAt, ...props }: Props) {
  const { message, feed, onPlaced, onPickReaction, onMoreReactions, onMore } = props
  const line = useRef<HTMLDivElement>(null)
  const [tall, setTall] = useState(false)
  const [top, setTop] = useState(0)
  const compact = chat < COMPACT_BELOW

  useLayoutEffect(() => {
    // The row's own ref comes only after this.
    const whole = line.current!.parentElement!
    setTall(isTall(whole))
    setTop(Math.max(4, Math.min(pressedAt.current, whole.offsetHeight) - FLOATING))
  }, [pressedAt])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a callback never changes its meaning.
  useEffect(() => {
    if (!onPlaced) return
    const topOfRow = () => row.current!.getBoundingClientRect().top
    let reported = topOfRow()
    const report = () => {
      reported = topOfRow()
      const lift = liftOf(line.current!)
      const place = (element: HTMLElement | null) => {
        const rect = measureNode(element)
        return rect && { ...rect, y: rect.y - lift }
      }
      onPlaced(isTall(row.current!) ? null : place(bubble.current), place(line.current))
    }
    let stop = later(SETTLED_AFTER_MS, () => reported !== topOfRow() && report())
    const reportSoon = () => {
      stop()
      stop = later(SETTLED_AFTER_MS, report)
    }
    // At once: after a moment's rest the reactions would leave from under a quick press.
    report()
    window.addEventListener('resize', reportSoon)
    return () => {
      stop()
      window.removeEventListener('resize', reportSoon)
    }
  }, [])

  const mine = (message.reactions ?? []).filter(reaction => reaction.mine)
  const indent = feed ? 12 : pickerIndent(chat - 32, compact, AVATAR_COLUMN)
  return (
    <div
      ref={line}
      data-reactions
      className={`${css.line} ${tall ? css.floating : ''}`}
      // What the server doesn't know takes no reactions.
      hidden={message.status === 'pending'}
      style={{ top: tall ? top : undefined, ...(own ? { right: 0 } : { left: indent }) }}
    >
      <InlineReactions
        compact={compact}
        chosen={mine.flatMap(({ emoji, sticker }) => (sticker ? [] : emoji))}
        chosenStickers={mine.flatMap(({ sticker }) => sticker ?? [])}
        onPick={emoji => onPickReaction?.(emoji)}
        onPickRich={({ emoji, sticker }) => onPickReaction?.(emoji, sticker)}
        onMoreReactions={onMoreReactions}
        onMore={tall ? onMore : undefined}
      />
    </div>
  )
}

type Shape = { width: number; height: number /** Clockwise from the top left. */; corners: number[] }

/** The line around a bubble and its tail, drawn for one's own side. */
function ringPath({ width: w, height: h, corners }: Shape, tailed: boolean): string {
  const [topStart = 0, topEnd = 0, bottomEnd = 0, bottomStart = 0] = corners.map(r => Math.max(0, r - 1))
  const arc = (r: number, x: number, y: number) => `A${r} ${r} 0 0 1 ${x} ${y}`
  const end = tailed
    ? `V${h - 17}C${w - 1} ${h - 8.6} ${w + 3} ${h - 2.6} ${w + 9.3} ${h - 2.4}` +
      `C${w + 10} ${h - 2.2} ${w + 9.9} ${h - 1} ${w + 8.8} ${h - 1}`
    : `V${h - 1 - bottomEnd}${arc(bottomEnd, w - 1 - bottomEnd, h - 1)}`
  return [
    `M${1 + topStart} 1H${w - 1 - topEnd}`,
    arc(topEnd, w - 1, 1 + topEnd),
    end,
    `H${1 + bottomStart}${arc(bottomStart, 1, h - 1 - bottomStart)}`,
    `V${1 + topStart}${arc(topStart, 1 + topStart, 1)}Z`,
  ].join('')
}

const CORNERS = ['TopLeft', 'TopRight', 'BottomRight', 'BottomLeft'] as const

function shapeOf(bubble: HTMLElement, own: boolean): Shape {
  const style = getComputedStyle(bubble)
  const corners = CORNERS.map(corner => Number.parseFloat(style[`border${corner}Radius`]))
  const [topLeft = 0, topRight = 0, bottomRight = 0, bottomLeft = 0] = corners
  return {
    width: bubble.offsetWidth,
    height: bubble.offsetHeight,
    corners: own ? corners : [topRight, topLeft, bottomLeft, bottomRight],
  }
}

/** Runs around the picked bubble, inside of which it stands. */
export function PickRing({ own, tailed = false }: { own: boolean; tailed?: boolean }) {
  const ring = useRef<SVGSVGElement>(null)
  const [shape, setShape] = useState<Shape>()
  useLayoutEffect(() => {
    const bubble = ring.current!.parentElement!
    const observer = new ResizeObserver(() => setShape(shapeOf(bubble, own)))
    setShape(shapeOf(bubble, own))
    observer.observe(bubble)
    return () => observer.disconnect()
  }, [own])
  const { width = 0, height = 0 } = shape ?? {}
  return (
    <svg
      ref={ring}
      className={`${css.ring} ${own ? css.own : ''}`}
      width={width + 28}
      height={height + 4}
      viewBox={`-14 -2 ${width + 28} ${height + 4}`}
      aria-hidden
    >
      {shape && <path d={ringPath(shape, tailed)} />}
    </svg>
  )
}
