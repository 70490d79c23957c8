import { useState } from 'react'
import { haptics } from '@/lib/haptics'
import { fitted, type Rect, rotatedSize, type Size, type Turn } from '../markup/geometry'
import { CROP_RATIOS, firstFrame, frameOf, isWhole, orientedRatio, partOf, type RatioKey } from './crop-frame'

/** Left free around the photo. */
export const MARGIN = 24

const WHOLE: Rect = { x: 0, y: 0, w: 1, h: 1 }

/** The largest frame of these proportions, as a part of the photo. */
function firstPart(key: RatioKey, { width: w, height: h }: Size): Rect {
  const all = { x: 0, y: 0, w, h }
  return partOf(firstFrame(all, orientedRatio(key, all)), all)
}

/**
 * What is cut off a photo, and how far it is turned. Without a photo or room there are no `bounds`. `square`: no other
 * proportions can be chosen.
 */
export function useCrop(photo: Size | null, stage: Size, square: boolean) {
  const ratios = square ? (['1:1'] as const) : (Object.keys(CROP_RATIOS) as RatioKey[])
  const [rotation, turn] = useState<Turn>(0)
  const [ratio, setRatio] = useState<RatioKey>(ratios[0]!)
  const [chosen, setPart] = useState<Rect | null>(null)
  const whole = photo && rotatedSize(photo.width, photo.height, rotation)
  const part = chosen ?? (whole ? firstPart(ratio, whole) : WHOLE)
  const bounds = whole && fitted(whole, stage, MARGIN)
  const frame = bounds && frameOf(part, bounds)
  const shape = bounds && orientedRatio(ratio, bounds)

  const changed = Boolean(bounds && frame && (rotation || !isWhole(frame, bounds)))

  /** A frame of these proportions on the photo, turned so. */
  function begin(key: RatioKey, rotation: Turn) {
    haptics.select()
    turn(rotation)
    setRatio(key)
    setPart(null)
  }
  return {
    rotation,
    ratio,
    ratios,
    /** The frame's proportions. */
    shape,
    /** What is left, as a part of the turned photo. */
    part,
    whole,
    /** The whole photo on the stage, and the frame on it. */
    bounds,
    frame,
    changed,
    /** By the person: a square is cut without them. */
    touched: changed && (chosen !== null || rotation !== 0 || ratio !== ratios[0]),
    move: (frame: Rect) => setPart(partOf(frame, bounds!)),
    reset: () => begin(ratios[0]!, 0),
    turnLeft: () => begin(ratio, ((rotation + 270) % 360) as Turn),
    pickRatio: (key: RatioKey) => begin(key, rotation),
  }
}

export type Crop = ReturnType<typeof useCrop>
