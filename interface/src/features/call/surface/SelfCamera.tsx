/*
 * Shows one's own video as a small picture that follows the pointer and settles in a corner when
 * let go. Its place is worked out on each render, from the drag while there is one and otherwise
 * from the corner, so a resized window or a change of the chrome moves it without further state.
 */
import { type PointerEvent, useRef, useState } from 'react'
import { useSafeBottom, useWindowSize } from '@/lib/layout'
import { LocalVideo } from '../room/videos'
import { useCallChromeShown } from './chrome'
import css from './SelfCamera.module.css'

export const SELF_W = 106
export const SELF_H = 148
const EDGE = 16

type Corner = { right: boolean; bottom: boolean }
type Box = { width: number; height: number; bottomEdge: number; chrome: boolean }

/** Where it stands in each corner; with the chrome shown it keeps clear of it. */
function placeIn({ right, bottom }: Corner, { width, height, bottomEdge, chrome }: Box) {
  // In a window of 390 × 844 without a bottom inset and with the chrome shown, bottom right gives
  // x = 390 − 106 − 16 = 268 and y = 844 − 148 − 132 = 564. The maxima below keep it from leaving
  // a tiny window at the left or top.
  const top = chrome ? 56 : 12
  return {
    x: right ? Math.max(EDGE, width - SELF_W - EDGE) : EDGE,
    y: bottom ? Math.max(top, height - SELF_H - bottomEdge - (chrome ? 132 : EDGE)) : top,
  }
}

/** My own picture, which can be dragged from corner to corner. */
export function SelfCamera() {
  const window = useWindowSize()
  const box = { ...window, bottomEdge: useSafeBottom(), chrome: useCallChromeShown() }
  const [corner, setCorner] = useState<Corner>({ right: true, bottom: false })
  const [drag, setDrag] = useState<{ x: number; y: number } | null>(null)
  const start = useRef({ x: 0, y: 0 })
  const home = placeIn(corner, box)
  const { x, y } = drag ?? home

  function take(event: PointerEvent<HTMLDivElement>) {
    if (!event.isPrimary || event.button !== 0) return
    // Capture keeps the moves coming when the pointer outruns the picture.
    event.currentTarget.setPointerCapture(event.pointerId)
    // Remembers where it was grabbed: with x = 268 and the pointer at 300 it keeps 32, so a
    // pointer at 250 puts the picture at 218.
    start.current = { x: event.clientX - x, y: event.clientY - y }
    setDrag({ x, y })
  }
  const move = (event: PointerEvent) =>
    drag && setDrag({ x: event.clientX - start.current.x, y: event.clientY - start.current.y })
  function drop() {
    if (!drag) return
    // The centre of the picture decides, not the pointer.
    setCorner({
      right: drag.x + SELF_W / 2 >= window.width / 2,
      bottom: drag.y + SELF_H / 2 >= window.height / 2,
    })
    setDrag(null)
  }
  return (
    <div
      className={`${css.self} ${drag ? css.dragged : ''}`}
      style={{ width: SELF_W, height: SELF_H, translate: `${x}px ${y}px` }}
      onPointerDown={take}
      onPointerMove={move}
      onPointerUp={drop}
      onPointerCancel={() => setDrag(null)}
    >
      <LocalVideo />
    </div>
  )
}
