import { type PointerEvent, useState } from 'react'
import { seek } from './player'

type Area = PointerEvent<HTMLElement>

/** A drag along what plays: the share of it under the finger, and the handlers of the area that is dragged over. */
export function useScrub(duration: number) {
  const [share, setShare] = useState<number>()
  const shareAt = ({ currentTarget, clientX }: Area) => {
    const { left, width } = currentTarget.getBoundingClientRect()
    return Math.min(1, Math.max(0, (clientX - left) / width))
  }
  const area = {
    onPointerDown(event: Area) {
      if (event.button !== 0) return
      // The message under it isn't held or swiped.
      event.stopPropagation()
      event.currentTarget.setPointerCapture(event.pointerId)
      setShare(shareAt(event))
    },
    onPointerMove(event: Area) {
      if (share !== undefined) setShare(shareAt(event))
    },
    onPointerUp(event: Area) {
      if (share !== undefined && duration > 0) seek(duration * shareAt(event))
      setShare(undefined)
    },
    onPointerCancel: () => setShare(undefined),
  }
  return { share, area }
}
