import {
  type HTMLAttributes,
  type KeyboardEvent,
  type Ref,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { arrowTarget } from './arrows'
import { type End, type Stop, StopContext, useInStop } from './stop-context'
import styles from './TabStop.module.css'

/** The stops that had the focus, the latest last. */
let visited: HTMLElement[] = []
/** What fills the screens, for when the keyboard has been in no stop of theirs. */
let grounds: HTMLElement[] = []

export function noteGround(area: HTMLElement): () => void {
  grounds = [...grounds, area]
  return () => {
    grounds = grounds.filter(other => other !== area)
  }
}

/** Where the keyboard goes on when what had the focus is gone; undefined while something has it. */
function latestStop() {
  const { activeElement } = document
  if (activeElement !== document.body && !activeElement?.closest('[inert]')) return undefined
  visited = visited.filter(area => area.isConnected)
  return [...grounds, ...visited].findLast(area => !area.closest('[inert]'))
}

export const focusLatestStop = () => latestStop()?.focus({ preventScroll: true })

const controlsOf = (box: HTMLElement) => [...box.querySelectorAll<HTMLElement>('[data-item]')]

/** Those that a key reaches. Asks for the layout of the page. */
function itemsOf(box: HTMLElement) {
  return controlsOf(box).filter(item => !item.closest('[inert]') && item.getClientRects().length > 0)
}

function isSeen(item: HTMLElement) {
  const { left, width, top, height } = item.getBoundingClientRect()
  const hit = document.elementFromPoint(left + width / 2, top + height / 2)
  return hit !== null && (item.contains(hit) || hit.contains(item))
}

function focusItem(item: HTMLElement | undefined) {
  if (!item) return
  item.focus({ preventScroll: true })
  item.scrollIntoView({ block: 'nearest', inline: 'nearest' })
}

export function focusFirst(area: HTMLElement | null) {
  if (area) focusItem(itemsOf(area)[0])
}

const CHOSEN = '[aria-selected="true"], [aria-checked="true"], [aria-current]'

/** The message or post that a control stands in: left and right lead through all of its controls, and back to it. */
const wholeOf = (item: HTMLElement): HTMLElement =>
  item.parentElement!.closest<HTMLElement>('[data-item]') ?? item

/**
 * Where the keyboard goes on when this control is gone: beside it in the same message, then from message to message.
 * Several may go at once, as all posts of a channel do.
 */
function nextTo(item: HTMLElement, items: readonly HTMLElement[]): HTMLElement[] {
  const whole = wholeOf(item)
  const at = items.indexOf(item)
  const inside = item === whole ? [] : [items[at + 1], items[at - 1], whole]
  const wholes = items.filter(each => wholeOf(each) === each)
  const place = wholes.indexOf(whole)
  const others = [...wholes.slice(place + 1), ...wholes.slice(0, Math.max(0, place)).reverse()]
  return [...inside.filter(each => each && whole.contains(each)), ...others] as HTMLElement[]
}

/** Where a key leads from a control of the area, or from the area itself; in a menu from one end to the other. */
function itemFor(key: string, area: HTMLElement, from: HTMLElement, turns?: boolean) {
  const items = itemsOf(area)
  if (key === 'Home') return items[0]
  if (key === 'End') return items.at(-1)
  const rtl = getComputedStyle(area).direction === 'rtl'
  const at = items.indexOf(from)
  const whole = wholeOf(from)
  const beside = items[at + ({ ArrowRight: rtl ? -1 : 1, ArrowLeft: rtl ? 1 : -1 }[key] ?? 0)]
  if (beside !== from && beside && whole.contains(beside)) return beside
  const boxes = items.map(item => item.getBoundingClientRect())
  const to = arrowTarget(boxes, at, key, rtl)
  const next = items[to]
  if (next) return whole.contains(next) ? next : wholeOf(next)
  if (!turns) return undefined
  return { ArrowDown: items[0], ArrowUp: items.at(-1) }[key]
}

/** A dialog opened from a control reports to the control's list as well. */
const isItemOf = (area: Element, target: Element) => target.matches('[data-item]') && area.contains(target)

type Props = HTMLAttributes<HTMLDivElement> & {
  ref?: Ref<HTMLDivElement>
  /** A menu: it takes the keyboard when it opens. */
  takesFocus?: boolean
  /** A stop also without controls, so that keys can scroll it. */
  scrolls?: boolean
  /** The keyboard goes on here where it has been in no stop yet, as after a chat that an address has opened. */
  main?: boolean
  /** Where the keyboard comes in for the first time, when nothing in it is chosen, or at what has `data-begins`. */
  start?: End
}

/**
 * A list, tab bar or menu: Tab goes to it and past it, arrow keys, Home and End move in it. One that stands in another
 * is a part of that.
 */
export function TabStop(props: Props) {
  const { takesFocus, scrolls, main, start, ...rest } = props
  return useInStop() ? <div {...rest} /> : <Area {...props} />
}

function Area({ ref, takesFocus, scrolls = false, main, start = 'first', children, ...rest }: Props) {
  const box = useRef<HTMLDivElement>(null)
  const inside = useRef(false)
  /** The control that had the focus last, and those that follow when it is gone. */
  const near = useRef<readonly HTMLElement[]>([])
  const [stop] = useState<Stop>(() => ({}))
  useImperativeHandle(ref, () => box.current!)
  const Element = rest.role ? 'div' : 'section'

  const come = useEffectEvent(() => {
    const items = itemsOf(box.current!)
    const known = near.current.find(item => items.includes(item))
    const chosen = items.find(item => item.matches(CHOSEN))
    // Not a control inside a message, but the message.
    const outer = items.filter(item => !item.parentElement!.closest('[data-item]'))
    const inOrder = start === 'first' ? outer : outer.toReversed()
    const begun = outer.find(item => item.closest('[data-begins]'))
    const seen = [known, chosen, begun, ...inOrder].find(item => item && isSeen(item))
    focusItem(seen ?? known ?? chosen ?? begun ?? inOrder[0] ?? box.current!)
  })
  const [note] = useState(() => (item: HTMLElement) => {
    // Each change of the list comes by here while it has the focus: what is hidden only counts once a key needs it.
    const items = controlsOf(box.current!)
    const at = items.indexOf(item)
    // A control that waits for an answer is none of them for a while.
    if (at < 0) return
    near.current = [item, ...nextTo(item, items)]
  })

  // React hears nothing of the focus that a closing dialog gives back.
  useLayoutEffect(() => {
    const area = box.current!
    if (main) visited = [area, ...visited]
    const onFocus = ({ target }: FocusEvent) => {
      if (visited.at(-1) !== area) visited = [...visited.filter(other => other !== area), area]
      // By mouse the area alone has the focus, and no control is marked.
      if (target === area && area.matches(':focus-visible')) come()
      if (!isItemOf(area, target as Element)) return
      inside.current = true
      // Shift+Tab would stop here once more.
      area.tabIndex = -1
      note(target as HTMLElement)
    }
    const onBlur = ({ target }: FocusEvent) => {
      if (!isItemOf(area, target as Element)) return
      inside.current = false
      area.tabIndex = 0
    }
    // What goes may be drawn by a part of the list, of which this view hears nothing.
    const follow = new MutationObserver(() => {
      const [last] = near.current
      if (inside.current && last?.isConnected) note(last)
      else if (last && !last.isConnected && latestStop() === area) come()
    })
    follow.observe(area, { childList: true, subtree: true })
    area.addEventListener('focusin', onFocus)
    area.addEventListener('focusout', onBlur)
    return () => {
      area.removeEventListener('focusin', onFocus)
      area.removeEventListener('focusout', onBlur)
      follow.disconnect()
      visited = visited.filter(other => other !== area)
      // The last row has taken the list along.
      if (area.contains(document.activeElement)) queueMicrotask(focusLatestStop)
    }
  }, [note, main])

  useLayoutEffect(() => {
    // What it opened with had to wait for its controls.
    if (document.activeElement === box.current && box.current!.matches(':focus-visible')) come()
  })
  useLayoutEffect(() => {
    const area = box.current!
    if (inside.current) return
    const isStop = () => scrolls || area.querySelector('[data-item]') !== null
    area.tabIndex = isStop() ? 0 : -1
    if (isStop()) return
    const watch = new MutationObserver(() => {
      if (!isStop()) return
      area.tabIndex = 0
      watch.disconnect()
    })
    watch.observe(area, { childList: true, subtree: true })
    return () => watch.disconnect()
  })
  useLayoutEffect(() => {
    if (takesFocus) box.current!.focus({ preventScroll: true })
  }, [takesFocus])

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    rest.onKeyDown?.(event)
    const { currentTarget: area, key } = event
    const target = event.target as HTMLElement
    if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return
    if (!/^(Arrow|Home$|End$)/.test(key) || !(target === area || isItemOf(area, target))) return
    if (key === 'Home') stop.reach?.('first')
    if (key === 'End') stop.reach?.('last')
    if (target === area && key.startsWith('Arrow')) {
      event.preventDefault()
      return come()
    }
    const next = itemFor(key, area, target, takesFocus || rest.role === 'menu')
    if (!next) return
    event.preventDefault()
    focusItem(next)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its role is given, or that of its controls says enough
    <Element
      {...rest}
      ref={box}
      className={`${styles.stop} ${rest.className ?? ''}`}
      tabIndex={-1}
      onKeyDown={onKeyDown}
    >
      <StopContext value={stop}>{children}</StopContext>
    </Element>
  )
}
