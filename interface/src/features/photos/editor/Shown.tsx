/*
 * Works out which part of the photo is seen and where on the stage, then places the picture
 * accordingly. `viewOf` gives a crop in pixels of the turned photo and a box in pixels of the
 * stage; `Shown` derives one scale from the two and uses it for size and position.
 */
import type { CSSProperties, ReactNode } from 'react'
import { fitted, type MarkupView, rotatedSize, type Size } from '../markup/geometry'
import { frameOf } from './crop-frame'
import css from './PhotoEditor.module.css'
import type { Mode } from './photo-draft'
import { type Crop, MARGIN } from './use-crop'

/** Crop mode shows the whole photo, draw mode what is left of it. */
export function viewOf(mode: Mode, photo: Size, stage: Size, crop: Crop): MarkupView | null {
  const { rotation, whole, bounds, part } = crop
  if (!whole || !bounds) return null
  const size = { width: photo.width, height: photo.height, rotation }
  const all = { x: 0, y: 0, w: whole.width, h: whole.height }
  if (mode === 'crop') return { ...size, crop: all, box: bounds }
  // The kept part, laid onto the whole turned photo, then fitted anew into the stage, so a small
  // crop is shown large.
  const left = frameOf(part, all)
  const box = fitted({ width: left.w, height: left.h }, stage, MARGIN)
  return box && { ...size, crop: left, box }
}

/** The photo as it is turned and cut, with what lies on it. */
export function Shown({ view, uri, children }: { view: MarkupView; uri: string; children: ReactNode }) {
  const { width, height, rotation, crop, box } = view
  const turned = rotatedSize(width, height, rotation)
  const scale = box.w / crop.w
  // Width and height are those before turning, as `rotate` does the turning. `left` and `top` give
  // the middle of the turned photo: 400 by 300 turned by 90 degrees is 300 by 400, and with a crop
  // from x 100 at scale 2, `left` is (150 - 100) * 2 = 100.
  const picture: CSSProperties = {
    width: width * scale,
    height: height * scale,
    left: (turned.width / 2 - crop.x) * scale,
    top: (turned.height / 2 - crop.y) * scale,
    rotate: `${rotation}deg`,
  }
  return (
    <div className={css.box} style={{ left: box.x, top: box.y, width: box.w, height: box.h }}>
      <img className={css.picture} style={picture} src={uri} alt="" draggable={false} />
      {children}
    </div>
  )
}
