import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useInStop } from '@/ui/kit/stop-context'
import { seek } from './player'

type Area = PointerEvent<HTMLElement>

/** In seconds. Up and down lead on to what else stands in the message. */
const KEYS: Record<string, number> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  PageDown: -10,
  PageUp: 10,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
}

type Playing = { label: string; position: number; duration: number }

/** A slider along what plays: the share of it under the finger, and the properties of the area that is dragged over. */
export function useScrub({ label, position, duration }: Playing) {
  const { callDuration } = useFormat()
  const inStop = useInStop()
  const [share, setShare] = useState<number>()
  const shareAt = ({ currentTarget, clientX }: Area) => {
    const { left, width } = currentTarget.getBoundingClientRect()
    return Math.min(1, Math.max(0, (clientX - left) / width))
  }
  const area = {
    role: 'slider',
    tabIndex: inStop ? -1 : 0,
    'data-item': inStop ? '' : undefined,
    'aria-label': label,
    'aria-valuemin': 0,
    'aria-valuemax': Math.round(duration),
    'aria-valuenow': Math.round(position),
    'aria-valuetext': callDuration(Math.round(position)),
    onKeyDown(event: KeyboardEvent) {
      const step = KEYS[event.key]
      if (step === undefined || !duration || event.metaKey || event.ctrlKey || event.altKey) return
      event.preventDefault()
      event.stopPropagation()
      seek(Math.min(duration, Math.max(0, position + step)))
    },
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
