/*
 * Draws the crop frame and turns drags on it into new frames. A touch first picks a grip, then
 * each move computes a frame from where the drag began and hands it to `crop`, so letting go has
 * nothing left to store.
 */
import { type CSSProperties, useRef, useState } from 'react'
import { haptics } from '@/lib/haptics'
import type { Rect } from '../markup/geometry'
import css from './CropSurface.module.css'
import { type CropGrip, draggedFrame, gripAt } from './crop-frame'
import type { Crop } from './use-crop'
import { useTouch } from './use-touch'

const placed = ({ x, y, w, h }: Rect): CSSProperties => ({ left: x, top: y, width: w, height: h })

/** The frame that says what is left of the photo. */
export function CropSurface({ crop }: { crop: Crop }) {
  const { bounds, frame, shape } = crop
  // The part that is held and the frame as it was when the touch began, both fixed until the next
  // touch.
  const grip = useRef<{ part: CropGrip; from: Rect }>(null)
  const [held, hold] = useState(false)
  const end = () => hold(false)
  const touch = useTouch({
    begin(at) {
      const part = frame && gripAt(at, frame, shape)
      // Without a frame, or when no grip is hit, the touch is declined and `grip` stays as it was.
      if (!part) return false
      grip.current = { part, from: frame }
      haptics.select()
      hold(true)
      return true
    },
    move(at, start) {
      // Offsets count from the start of the touch and so must apply to the starting frame. Moves
      // to 10 and then 30 pixels shift it by 30; applied to the latest frame they would add up to
      // 40.
      const { part, from } = grip.current!
      crop.move(draggedFrame(part, from, { x: at.x - start.x, y: at.y - start.y }, bounds!, shape))
    },
    end,
    drop: end,
  })
  // Comes after the hooks, which must run in the same order on each render.
  if (!frame) return null
  return (
    <div className={css.surface} {...touch}>
      <div className={css.frame} style={placed(frame)} data-held={held || undefined}>
        {['tl', 'tr', 'bl', 'br'].map(corner => (
          <span key={corner} className={`${css.corner} ${css[corner]}`} />
        ))}
        {!shape &&
          ['l', 'r', 't', 'b'].map(side => <span key={side} className={`${css.side} ${css[side]}`} />)}
      </div>
    </div>
  )
}
