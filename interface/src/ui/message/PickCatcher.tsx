import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { Rect } from '@/ui/kit/measure'
import { Pressable } from '@/ui/kit/Pressable'
import { catcherPanes, tapZone } from './catcher'
import css from './Picking.module.css'

type Props = {
  /** Takes presses, as does what stands in `over`. Without a hole nothing is caught. */
  hole: Rect | null
  /** Presses there do nothing. */
  keep: Rect | null
  /** How far down both have moved since. */
  offset: () => number
  over?: RefObject<HTMLElement | null>
  onClose: () => void
}

/**
 * Closes what is open at a message when somebody presses elsewhere, and keeps the press from all that lies there. It
 * covers nothing, so that wheel and finger go on scrolling the chat.
 */
export function PickCatcher({ hole, keep, offset, over, onClose }: Props) {
  const { common } = useI18n().text
  const pressed = useRef(false)
  const pressedOver = useRef(false)
  const catchPress = useEffectEvent((event: MouseEvent) => {
    // A click by key belongs to no place; dialogs lie above.
    if (event.defaultPrevented || (event.type === 'click' && !event.detail)) return
    if (over?.current?.contains(event.target as Node)) {
      if (event.type === 'pointerdown') pressedOver.current = true
      // The finger whose long press has opened the menu is lifted from one of its rows.
      else if (event.type === 'click' && !pressedOver.current) event.stopPropagation()
      return
    }
    if (!hole) return
    // The reactions may still be on their way to the hole.
    if ((event.target as Element).closest('dialog, [data-reactions]')) return
    const frame = { x: 0, y: 0, width: window.innerWidth, height: window.innerHeight }
    const zone = tapZone({ x: event.clientX, y: event.clientY }, catcherPanes(hole, keep, frame), offset())
    if (zone === 'pass') return
    event.stopPropagation()
    // Prevented, a touch would scroll no more.
    if (event.type === 'pointerdown') {
      pressed.current = true
      return
    }
    event.preventDefault()
    const byFinger = (event as PointerEvent).pointerType === 'touch'
    // The click that ends a long press has opened what is here.
    const closes = event.type === 'click' ? pressed.current : event.type === 'contextmenu' && !byFinger
    if (zone === 'close' && closes) onClose()
  })
  useEffect(() => {
    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    for (const press of ['pointerdown', 'mousedown', 'click', 'contextmenu'] as const)
      window.addEventListener(press, event => catchPress(event), options)
    return () => listening.abort()
  }, [])
  if (!hole) return null
  return (
    <Pressable
      className={css.unseen}
      focusable={false}
      accessibilityLabel={common.cancel}
      onPress={() => onClose()}
    />
  )
}
