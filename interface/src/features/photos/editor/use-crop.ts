import { useState } from 'react'
import { haptics } from '@/lib/haptics'
import { fitted, type Rect, rotatedSize, type Size, type Turn } from '../markup/geometry'
import { firstFrame, frameOf, isWhole, orientedRatio, partOf, type RatioKey } from './crop-frame'

/** Left free around the photo. */
export const MARGIN = 24

const WHOLE: Rect = { x: 0, y: 0, w: 1, h: 1 }

/** The largest part with these proportions of a photo that is turned so. */
function firstPart(photo: Size, key: RatioKey, rotation: Turn): Rect {
  const { width: w, height: h } = rotatedSize(photo.width, photo.height, rotation)
  const all = { x: 0, y: 0, w, h }
  return partOf(firstFrame(all, orientedRatio(key, all)), all)
}

/** What is cut off a photo, and how far it is turned. Without a photo or room there are no `bounds`. */
export function useCrop(photo: Size | null, stage: Size, initialRatio: RatioKey = 'free') {
  const [rotation, turn] = useState<Turn>(0)
  const [ratio, setRatio] = useState(initialRatio)
  const [chosen, setPart] = useState<Rect | null>(null)
  const part = chosen ?? (photo ? firstPart(photo, ratio, rotation) : WHOLE)
  const whole = photo && rotatedSize(photo.width, photo.height, rotation)
  const bounds = whole && fitted(whole, stage, MARGIN)
  const frame = bounds && frameOf(part, bounds)
  const shape = bounds && orientedRatio(ratio, bounds)

  /** A frame of these proportions on the photo, turned so. */
  function begin(key: RatioKey, rotation: Turn) {
    haptics.select()
    turn(rotation)
    setRatio(key)
    setPart(firstPart(photo!, key, rotation))
  }
  const changed = Boolean(bounds && frame && (rotation || !isWhole(frame, bounds)))
  return {
    rotation,
    ratio,
    /** The frame's proportions. */
    shape,
    /** What is left, as a part of the turned photo. */
    part,
    whole,
    /** The whole photo on the stage, and the frame on it. */
    bounds,
    frame,
    changed,
    /** Changed by the person, and not by the proportions that were asked for. */
    touched: changed && chosen !== null,
    move: (frame: Rect) => setPart(partOf(frame, bounds!)),
    reset: () => {
      begin(initialRatio, 0)
      setPart(null)
    },
    turnLeft: () => begin(ratio, ((rotation + 270) % 360) as Turn),
    pickRatio: (key: RatioKey) => begin(key, rotation),
  }
}

export type Crop = ReturnType<typeof useCrop>
