/*
 * Shows the row of reactions over a comment, and a catcher around it that closes it on a press
 * elsewhere. After mounting, the row is scrolled into view, given the focus if a key opened it,
 * and measured. The catcher gets that rectangle as its hole and corrects it by how far the column
 * has scrolled since. Picks, the larger picker and the menu go out through the given actions with
 * the comment's id.
 */
import { use, useLayoutEffect, useRef, useState } from 'react'
import type { Comment } from '@/lib/messenger/areas/comments'
import { pickerRowWidth } from '@/ui/chat/metrics'
import { measureNode, type Rect } from '@/ui/kit/measure'
import { ScrollerContext } from '@/ui/kit/ScrollColumn'
import { focusFirst } from '@/ui/kit/TabStop'
import { InlineReactions } from '@/ui/message/InlineReactions'
import { PickCatcher } from '@/ui/message/PickCatcher'
import type { CommentActions } from './actions'
import css from './CommentRow.module.css'

const WIDTH = pickerRowWidth(true)

/** The reactions to choose from, over their comment. A press elsewhere closes them. */
export function ReactionBar({ comment, on }: { comment: Comment; on: CommentActions }) {
  const { id, reactions = [] } = comment
  const bar = useRef<HTMLDivElement>(null)
  const scroller = use(ScrollerContext)
  // The rectangle is null until the layout effect has measured the row.
  const [placed, place] = useState<{ at: Rect | null; top: number }>({ at: null, top: 0 })
  useLayoutEffect(() => {
    const choices = bar.current!
    // This comes before measuring, since scrolling moves the row and would make the rectangle
    // stale.
    choices.scrollIntoView({ block: 'nearest' })
    // Opened by key, it is chosen from by key.
    if (document.activeElement?.matches('article:focus-visible')) focusFirst(choices)
    // The scroll position is kept with the rectangle: measured at 200 and now at 260, the offset
    // is -60.
    place({ at: measureNode(choices), top: scroller?.current?.scrollTop ?? 0 })
    return () => {
      // The focused button is about to vanish, so the focus goes back to the comment and keyboard
      // users keep their place.
      if (choices.contains(document.activeElement)) choices.closest('article')?.focus({ preventScroll: true })
    }
  }, [scroller])
  return (
    <>
      <div ref={bar} className={css.bar} style={{ left: `clamp(0px, 100% - ${WIDTH}px, 46px)` }}>
        <InlineReactions
          compact
          chosen={reactions.flatMap(({ emoji, mine }) => (mine ? emoji : []))}
          chosenStickers={[]}
          onPick={emoji => on.react(id, emoji)}
          onMoreReactions={() => on.moreReactions(id)}
          onMore={() => on.menu(id)}
        />
      </div>
      <PickCatcher
        hole={placed.at}
        keep={null}
        offset={() => placed.top - (scroller?.current?.scrollTop ?? 0)}
        over={bar}
        onClose={on.closeBar}
      />
    </>
  )
}
