/*
 * Wraps each message and turns it into something to tick while a selection is going on. The
 * selection is in the chat body: null means that nobody is selecting, while an empty set would
 * still count as selecting. The mark toggles the message there, and the message itself is inert
 * and a little narrower meanwhile.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { MessageRow } from '@/lib/messenger/history-rows'
import type { MessageView } from '@/lib/messenger/records/message'
import { useBody } from '@/ui/chat/chat-body'
import { LaneWidth, useLaneWidth } from '@/ui/chat/lane'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './SelectRow.module.css'
import { isSelectable, toggleSelected } from './selection'

/** The mark and the room beside it, as the style sheet has them. */
const MARK_COLUMN = 34

/** Around each message: while some are being selected, a press on it does nothing else. */
export function SelectRow({ row, children }: { row: MessageRow; children: ReactNode }) {
  const body = useBody()
  const lane = useLaneWidth()
  const { selecting, selected } = body.use(({ selection }) => ({
    selecting: selection !== null,
    selected: selection?.has(row.id) ?? false,
  }))
  // A message that cannot be selected gets no mark but is inert all the same. The lane gives up
  // the mark's column, so 400 becomes 366, and one narrower than 34 becomes 0 rather than
  // negative.
  return (
    <div className={`${css.row} ${selecting ? css.selecting : ''}`}>
      {selecting && isSelectable(row.message) && <Mark message={row.message} selected={selected} />}
      <div className={css.message} inert={selecting}>
        <LaneWidth value={selecting ? Math.max(0, lane - MARK_COLUMN) : lane}>{children}</LaneWidth>
      </div>
    </div>
  )
}

function Mark({ message, selected }: { message: MessageView; selected: boolean }) {
  const { chat } = useI18n().text
  const body = useBody()
  const mark = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the menu that began the selection had the focus
  useLayoutEffect(() => {
    // The focus counts as lost when it is nowhere, on the body, or inside something inert, as the
    // messages now are. Only a selected mark takes it, so the keyboard goes on from the message
    // with which the selection began.
    const { activeElement } = document
    const isLost = !activeElement || activeElement === document.body || activeElement.closest('[inert]')
    if (selected && isLost) mark.current?.focus({ preventScroll: true })
  }, [])
  return (
    <Pressable
      ref={mark}
      className={`${css.mark} ${selected ? css.selected : ''}`}
      accessibilityRole="checkbox"
      accessibilityLabel={chat.selectAction}
      aria-checked={selected}
      onPress={() => toggleSelected(body, message)}
    >
      <span className={css.circle}>{selected && <Icon name="checkmark" size={16} />}</span>
    </Pressable>
  )
}
