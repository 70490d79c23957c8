/*
 * Renders six kinds of message twice each, once with mine false and once with it true, and at most
 * one of the twelve is picked at a time. The picked id drives the bubbles: the one that matches
 * gets picking, the others are dimmed, and null leaves them all plain. Whatever rectangles a
 * bubble reports through onPlaced are printed as JSON above the list.
 */
import { useState } from 'react'
import type { Rect } from '@/ui/kit/measure'
import { Bubble } from '@/ui/message/Bubble'
import css from './bubbles.module.css'
import { Lane } from './parts/Lane'
import { kinds, messageOf } from './parts/messages'

export const title = 'A picked message and its reactions'

const names = ['a word', 'some text', 'reactions', 'a photo', 'a sticker', 'an album of ten']

/** A right click or a long press picks a message. */
export default function Picked() {
  // Has to equal an id built below as name, space, mine: "reactions true" opens the page with my
  // copy of the reactions message already picked.
  const [picked, setPicked] = useState<string | null>('reactions true')
  const [placed, setPlaced] = useState<(Rect | null)[]>([])
  const put = () => setPicked(null)
  return (
    <Lane className={css.lane}>
      <output className={css.placed}>{JSON.stringify(placed)}</output>
      {names.flatMap(name =>
        [false, true].map(mine => {
          const id = `${name} ${mine}`
          return (
            <Bubble
              key={id}
              conversationId="sample"
              message={messageOf(id, { ...kinds[name], mine })}
              tailed
              perAuthor
              picking={picked === id}
              dimmed={picked !== null && picked !== id}
              onActions={() => setPicked(id)}
              onPlaced={(...rects) => setPlaced(rects)}
              onDismissPicker={put}
              onPickReaction={put}
              onMoreReactions={put}
              onMore={put}
              onReact={put}
              onLink={put}
              onSwipeReply={put}
            />
          )
        }),
      )}
    </Lane>
  )
}
