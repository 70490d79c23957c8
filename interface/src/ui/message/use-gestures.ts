import {
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type RefObject,
  useRef,
  useState,
} from 'react'
import { useNoDoubleClickSelect } from '@/lib/context-menu'
import { measureNode } from '@/ui/kit/measure'
import type { BubbleProps } from './bubble-props'
import header from './Header.module.css'
import { markedPhoto } from './PhotoAlbum'
import type { Shot } from './QuickBurst'
import { quickReactionMove, useQuickTap } from './quick-tap'
import { useSpoken } from './spoken'
import { followTouch } from './touch'

/** So many reactions of one's own a message takes. */
const MOST_REACTIONS = 3

type ElementRef = RefObject<HTMLElement | null>

/** Taller than that, a message has no room beside it for its menu. */
export const isTall = (row: HTMLElement) => row.offsetHeight > window.innerHeight / 3

/** A drag of the mouse that begins on words selects them. */
const selects = ({ pointerType, target }: PointerEvent) =>
  pointerType === 'mouse' && (target as Element).closest(`.${header.words}`) !== null

/** What presses, swipes and right clicks do to a message. */
export function useGestures(props: BubbleProps, row: ElementRef, bubble: ElementRef) {
  const { message, quickReaction, picking, dimmed, onOpenStickers, onActions, onFailed } = props
  const { status, reactions = [], stickers } = message
  const [shot, setShot] = useState<Shot | null>(null)
  /** How far down the row its menu was asked for. */
  const pressedAt = useRef(0)
  const spoken = useSpoken(props)

  const sent = status !== 'pending' && status !== 'failed'
  const react = (emoji: string) => {
    if (quickReactionMove(reactions, emoji, MOST_REACTIONS) === 'put')
      setShot(last => ({ key: (last?.key ?? 0) + 1, emoji }))
    props.onReact(emoji, null)
  }
  const quick = useQuickTap(quickReaction && sent ? () => react(quickReaction) : undefined)
  useNoDoubleClickSelect(bubble, quick !== undefined)

  const hasMenu = Boolean(status === 'failed' ? onFailed : onActions)
  function openMenu(target: EventTarget | null, clientY: number, clicked = false) {
    if (status === 'failed') return onFailed?.()
    if (!row.current || !bubble.current) return
    const photo = markedPhoto(target)
    if (photo !== undefined) props.onHoldPhoto?.(photo)
    if (clicked && props.onMore && isTall(row.current)) return props.onMore()
    pressedAt.current = clientY - row.current.getBoundingClientRect().top
    onActions?.(isTall(row.current) ? undefined : measureNode(bubble.current)?.y)
  }

  return {
    shot,
    pressedAt,
    // Arrow keys lead from message to message.
    'data-item': '',
    role: 'group',
    'aria-label': spoken,
    tabIndex: -1,
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      if (!hasMenu || event.key !== 'Enter' || event.repeat || event.target !== event.currentTarget) return
      event.preventDefault()
      openMenu(event.target, event.currentTarget.getBoundingClientRect().top)
    },
    press: stickers?.length && onOpenStickers ? onOpenStickers : quick,
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (picking || dimmed) return
      followTouch(event.nativeEvent, event.currentTarget, {
        selects: selects(event),
        longPress: hasMenu ? () => openMenu(event.target, event.clientY) : undefined,
        reply: props.onSwipeReply,
        onSwipe: props.onSwipeHold,
      })
    },
    onContextMenu(event: MouseEvent) {
      const { target, currentTarget } = event
      if (!hasMenu || !(target === currentTarget || bubble.current?.contains(target as Node))) return
      event.preventDefault()
      // A finger's long press ends in this event too, and has opened the menu already.
      const { pointerType } = event.nativeEvent as globalThis.PointerEvent
      if (pointerType !== 'touch') openMenu(event.target, event.clientY, true)
    },
  }
}
