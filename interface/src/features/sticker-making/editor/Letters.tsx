/*
 * Draws one text of the sticker and lets it be chosen, dragged and moved with the keyboard. Copies
 * in the stroke colour, shifted by the offsets of letterRim, form the rim, and one pressable copy
 * is the face. The edit keeps positions and sizes as fractions of the square's side, so pixels are
 * divided by side on the way in and multiplied on the way out.
 */
import { memo, type PointerEvent, useRef } from 'react'
import { LETTER_LINE, letterRim } from '@/lib/stickers/letters'
import { Pressable } from '@/ui/kit/Pressable'
import type { Editing, EditorText } from './edit'
import css from './editor.module.css'
import { byArrows } from './gestures'

type Props = { edit: Editing; text: EditorText; side: number; chosen: boolean }

/** A text on the sticker. */
export const Letters = memo(function Letters({ edit, text, side, chosen }: Props) {
  const { id, x, y, size, color, stroke } = text
  // Where the pointer and the text were at the press; null while nothing is dragged. Each move
  // counts from this start, so errors do not add up.
  const drag = useRef<{ from: { x: number; y: number }; at: { x: number; y: number } } | null>(null)
  const height = Math.max(8, size * side)

  function press(event: PointerEvent<HTMLElement>) {
    // Left to the stage around it: while erasing, a press on a text has to reach the picture.
    // Otherwise the press stops here, or the stage would get it as well.
    if (event.button !== 0 || edit.state.get().erasing) return
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    edit.select(id)
    drag.current = { from: { x: event.clientX, y: event.clientY }, at: { x, y } }
  }
  function move({ clientX, clientY }: PointerEvent) {
    if (!drag.current) return
    const { from, at } = drag.current
    // With a side of 400, a pointer 40 px to the right takes x from 0.5 to 0.6.
    edit.place(id, at.x + (clientX - from.x) / side, at.y + (clientY - from.y) / side)
  }
  const end = () => {
    drag.current = null
  }
  // The box is two sides wide and starts at x - 1, so its middle lies at x. With x 0.5 and a side
  // of 400 it reaches from -200 to 600, around 200.
  return (
    <div
      className={css.letters}
      dir="auto"
      style={{
        left: (x - 1) * side,
        top: y * side - (size * side * LETTER_LINE) / 2 - 2,
        width: 2 * side,
        fontSize: height,
        lineHeight: `${Math.round(LETTER_LINE * height)}px`,
      }}
    >
      {letterRim(height).map(([right, down]) => (
        <span
          key={`${right} ${down}`}
          className={css.rim}
          aria-hidden
          style={{ color: stroke, translate: `${right}px ${down}px` }}
        >
          {text.text}
        </span>
      ))}
      <Pressable
        inline
        className={css.face}
        aria-pressed={chosen}
        style={{ color }}
        onPointerDown={press}
        onPointerMove={move}
        onPointerUp={end}
        onPointerCancel={end}
        onPress={() => edit.select(id)}
        onKeyDown={event => byArrows(event, (right, down) => edit.place(id, x + right, y + down))}
      >
        {text.text}
      </Pressable>
    </div>
  )
})
