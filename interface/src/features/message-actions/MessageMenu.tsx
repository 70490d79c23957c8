/*
 * Shows a message's actions as a menu beside its bubble and keeps the two together while the chat
 * scrolls. The open menu lives in a store found through the chat body; MessageMenu reads it and
 * keeps the last one a little longer, so that the card can leave. Layer follows the picked row by
 * changing a style, without a redraw, while Card measures itself, finds its place and may lift the
 * chat to make room. Layer and Card share refs for the layer, the card and the lift, and both take
 * the layer's parent element to be the chat.
 */
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { titleBarInset } from '@/lib/desktop/desktop'
import { useSafeBottom, useWindowSize } from '@/lib/layout'
import { useCloseOnLock } from '@/lib/lock/lock'
import { useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { useCloseOnBack } from '@/router/back'
import { useFocused } from '@/router/router'
import { Glass } from '@/ui/backdrop/Glass'
import { useBody } from '@/ui/chat/chat-body'
import { useCloseWhenGone } from '@/ui/chat/useCloseWhenGone'
import type { Rect } from '@/ui/kit/measure'
import { focusFirst, TabStop } from '@/ui/kit/TabStop'
import { PickCatcher } from '@/ui/message/PickCatcher'
import { actionRows } from './action-rows'
import { fitMenu, placeMenu, roomIn } from './fit-menu'
import { MessageActionList } from './MessageActionList'
import css from './MessageMenu.module.css'
import { closeMenu, type Menu, menuIn, runFor } from './menu'

const LEAVING_MS = 150

/** What can be done with a message, beside its bubble. */
export function MessageMenu() {
  const body = useBody()
  const menu = useStore(menuIn(body))
  // The store is empty as soon as the menu closes, so the card that is leaving is drawn from this
  // copy. It is set during the render; the comparison with last keeps that from going round in a
  // loop.
  const [last, keep] = useState(menu)
  if (menu && menu !== last) keep(menu)
  const isOpen = menu !== null
  const close = () => closeMenu(body)
  const inFront = useFocused()
  useCloseOnLock(isOpen, close)
  useCloseOnBack(isOpen, close)
  useCloseWhenGone([menu?.message], close)
  // A view that is no longer in front gives up its menu, or it would still stand open on the way
  // back.
  useEffect(() => {
    if (!inFront) closeMenu(body)
  }, [body, inFront])
  // What later returns serves as the effect's clean-up: a menu opened again before the 150 ms are
  // over is not taken away by the old timer.
  useEffect(() => (isOpen ? undefined : later(LEAVING_MS, () => keep(null))), [isOpen])
  useEffect(() => (isOpen ? body.open('menu', () => closeMenu(body)) : undefined), [body, isOpen])
  return last && <Layer menu={last} isOpen={isOpen} onClose={close} />
}

type LayerProps = { menu: Menu; isOpen: boolean; onClose: () => void }

function Layer({ menu, isOpen, onClose }: LayerProps) {
  // Without a bubble no card is drawn; only the catcher stands over the chat.
  const { bubble, reactions } = menu
  const layer = useRef<HTMLDivElement>(null)
  const card = useRef<HTMLDivElement>(null)
  // Card writes it and the catcher's offset reads it when asked, so a new lift needs no further
  // redraw of the layer. If the row has moved by -30 and the lift is 20, the offset is -50.
  const lift = useRef(0)
  const moved = useFollowBubble(layer, reactions)
  return (
    <div ref={layer} className={css.layer}>
      {isOpen && (
        <PickCatcher
          hole={reactions}
          keep={bubble}
          offset={() => moved.current() - lift.current}
          over={card}
          onClose={onClose}
        />
      )}
      {bubble && <Card {...{ menu, bubble, isOpen, onClose, layer, card, lift }} />}
    </div>
  )
}

const pickedRow = (layer: RefObject<HTMLElement | null>) =>
  layer.current?.parentElement?.querySelector<HTMLElement>('[data-picked]')

/** Moves the layer along when the chat is scrolled; nothing is drawn for that. Answers how far it has gone. */
function useFollowBubble(layer: RefObject<HTMLDivElement | null>, placed: Rect | null) {
  // Holds a function and not a number, so whoever asks gets the distance of that moment. Until the
  // layer has been measured it answers 0.
  const moved = useRef<() => number>(() => 0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: measured anew, it stands elsewhere
  useLayoutEffect(() => {
    const chat = layer.current!.parentElement!
    const topOfRow = () => pickedRow(layer)?.getBoundingClientRect().top
    const start = topOfRow()
    let last = 0
    // With the row first at 300 and now at 260 it answers -40. A row that has left the page cannot
    // be measured, so the last distance stands; if there was none at the start, it stays 0.
    moved.current = () => {
      const top = topOfRow()
      if (start !== undefined && top !== undefined) last = top - start
      return last
    }
    const follow = () => layer.current?.style.setProperty('translate', `0 ${moved.current()}px`)
    follow()
    const listening = new AbortController()
    // Scroll events of an inner element do not bubble, so only by capturing does the chat hear its
    // list scroll.
    chat.addEventListener('scroll', follow, { capture: true, passive: true, signal: listening.signal })
    return () => listening.abort()
  }, [layer, placed])
  return moved
}

/** Tab leads from the rows to the reactions over the bubble, and back. */
function useTabToReactions({ isOpen, layer, card }: Pick<CardProps, 'isOpen' | 'layer' | 'card'>) {
  useEffect(() => {
    if (!isOpen) return
    const chat = layer.current!.parentElement!
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Tab') return
      // Tab is taken over whole, with or without Shift. From the card it goes to the first button
      // of the visible reactions, and from anywhere else to the card's first row; without
      // reactions it stays in the card.
      event.preventDefault()
      const reaction = chat.querySelector<HTMLElement>('[data-reactions]:not([hidden]) button')
      if (reaction && card.current!.contains(event.target as Node)) reaction.focus({ preventScroll: true })
      else focusFirst(card.current)
    }
    chat.addEventListener('keydown', onKey)
    return () => chat.removeEventListener('keydown', onKey)
  }, [isOpen, layer, card])
}

type CardProps = LayerProps & {
  bubble: Rect
  layer: RefObject<HTMLDivElement | null>
  card: RefObject<HTMLDivElement | null>
  lift: RefObject<number>
}

function Card({ menu, bubble, isOpen, onClose, layer, card, lift }: CardProps) {
  const { text } = useI18n()
  const body = useBody()
  const window = useWindowSize()
  const { ceiling, bottom: foot } = body.use(now => now.space)
  const { main, danger } = actionRows(menu.options, text)
  // Zero only for the first pass: the layout effect measures the card and sets the height before
  // anything is painted, so the place reckoned with 0 is not seen.
  const [height, setHeight] = useState(0)
  const [origin, setOrigin] = useState({ x: 0, y: 0, bottom: window.height })
  const safeBottom = useSafeBottom()
  useTabToReactions({ isOpen, layer, card })
  // Once it is in the page, the menu has the focus.
  const [before] = useState(() => document.activeElement)
  // All of these are window coordinates. With the chat's lower edge at 800 and a foot of 60 the
  // floor is at 740; a foot of 0 means no floor at all.
  const around = {
    window,
    top: titleBarInset(),
    bottom: safeBottom,
    ceiling,
    floorY: foot ? origin.bottom - foot : undefined,
  }
  const room = roomIn(around)
  const fit = fitMenu({ main: main.length, danger: danger.length, ...room })
  const place = placeMenu(bubble, menu.message.mine, height, around)

  // biome-ignore lint/correctness/useExhaustiveDependencies: in another window the chat has other edges
  useLayoutEffect(() => {
    // The card is watched as well as measured, since "More" makes the list longer and the place
    // depends on the height. offsetHeight leaves transforms out, so a scaled card still gives its
    // full height.
    const node = card.current!
    const measure = () => setHeight(node.offsetHeight)
    const { x, y, bottom } = layer.current!.parentElement!.getBoundingClientRect()
    setOrigin({ x, y, bottom })
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(node)
    return () => observer.disconnect()
  }, [card, layer, window.width, window.height])
  // The lift reaches the chat as a CSS variable with the sign turned: 40 becomes -40px, which is
  // upwards. Closing removes it, so the chat goes back while the card is still leaving.
  useLayoutEffect(() => {
    if (!isOpen) return
    lift.current = place.lift
    const { style } = layer.current!.parentElement!
    style.setProperty('--menu-lift', `${-place.lift}px`)
    return () => void style.removeProperty('--menu-lift')
  }, [layer, lift, isOpen, place.lift])
  useLayoutEffect(() => {
    if (!isOpen) return
    const node = card.current!
    // With the focus in it the list keeps the bubble, however far one scrolls.
    pickedRow(layer)?.focus({ preventScroll: true })
    focusFirst(node)
    return () => {
      // The focus goes back to where it was only if it is still in the card or nowhere. If
      // something else has taken it meanwhile, it is left there.
      const { activeElement } = document
      if (!(activeElement === document.body || node.contains(activeElement))) return
      if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    }
  }, [card, layer, isOpen, before])

  // placeMenu reckons in the window, but the card stands in the layer, so the chat's corner is
  // taken off: a left of 500 in a chat that begins at 80 becomes 420. While it leaves, the card is
  // inert and takes no more presses.
  return (
    <Glass
      ref={card}
      strong
      inert={!isOpen}
      className={`${css.menu} ${isOpen ? '' : css.leaving}`}
      style={{
        left: place.left - origin.x,
        top: place.top - origin.y,
        width: place.width,
        translate: `0 ${place.offset}px`,
        transformOrigin: menu.message.mine ? 'top right' : 'top left',
      }}
    >
      <TabStop takesFocus role="menu" aria-label={text.chat.messageActions} className={css.rows}>
        <MessageActionList
          menu
          {...{ main, danger }}
          dense={fit.dense}
          listMax={fit.listMax}
          run={row => {
            // Closed before the action runs, so that what the action opens does not meet an open
            // menu. The row still has its subject, because menu is held here and not read from the
            // store again.
            onClose()
            runFor(body, menu, row)
          }}
        />
      </TabStop>
    </Glass>
  )
}
