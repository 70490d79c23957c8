import { type CSSProperties, useRef, useState } from 'react'
import { haptics } from '@/lib/haptics'
import type { Rect } from '../markup/geometry'
import css from './CropSurface.module.css'
import { type CropGrip, draggedFrame, gripAt, type Ratio } from './crop-frame'
import { useTouch } from './use-touch'

type Props = { bounds: Rect; frame: Rect; ratio: Ratio; onFrame: (frame: Rect) => void }

const placed = ({ x, y, w, h }: Rect): CSSProperties => ({ left: x, top: y, width: w, height: h })

/** The frame that says what is left of the photo. */
export function CropSurface({ bounds, frame, ratio, onFrame }: Props) {
  const grip = useRef<{ part: CropGrip; from: Rect }>(null)
  const [held, hold] = useState(false)
  const end = () => hold(false)
  const touch = useTouch({
    begin(at) {
      const part = gripAt(at, frame, ratio)
      if (!part) return false
      grip.current = { part, from: frame }
      haptics.select()
      hold(true)
      return true
    },
    move(at, start) {
      const { part, from } = grip.current!
      onFrame(draggedFrame(part, from, { x: at.x - start.x, y: at.y - start.y }, bounds, ratio))
    },
    end,
    drop: end,
  })
  return (
    <div className={css.surface} {...touch}>
      <div className={css.frame} style={placed(frame)} data-held={held || undefined}>
        {['tl', 'tr', 'bl', 'br'].map(corner => (
          <span key={corner} className={`${css.corner} ${css[corner]}`} />
        ))}
        {!ratio &&
          ['l', 'r', 't', 'b'].map(side => <span key={side} className={`${css.side} ${css[side]}`} />)}
      </div>
    </div>
  )
}
