/*
 * Shows a message's actions as a sheet over the chat, for when no menu fits beside the bubble. The
 * subject lives in a store found through the chat body: setting it opens the sheet, and setting
 * null closes it, which is also what happens when the message goes. The rows come from actionRows,
 * and a press on a row or a reaction goes through the sheet's pick before the action runs.
 */
import { useEffect } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { titleBarInset } from '@/lib/desktop/desktop'
import { useWindowSize } from '@/lib/layout'
import { useQuickReactions } from '@/lib/reactions/reactions'
import { useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { useCloseWhenGone } from '@/ui/chat/useCloseWhenGone'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { quoteLine } from '@/ui/message/quotes'
import { actionRows } from './action-rows'
import { fitMenu } from './fit-menu'
import { MessageActionList } from './MessageActionList'
import css from './MessageActions.module.css'
import { runFor, type Subject, sheetIn } from './menu'

/** What stands over and under the rows: the message's first lines, the reactions and the way out. */
const AROUND_ROWS = 250
/**
 * The floor for the room of the rows. In a window 300 high without a title bar, 300 - 250 leaves
 * 50, so 120 is used instead; at 800 the rows get 550.
 */
const LEAST_ROOM = 120

/** What can be done with a message that leaves no room for a menu beside it. */
export function MessageActions() {
  const { text } = useI18n()
  const { photos } = useFormat()
  const body = useBody()
  const sheet = sheetIn(body)
  const subject = useStore(sheet)
  const isOpen = subject !== null
  // Depends on isOpen and not on the subject, so going straight from one message to another does
  // not register the sheet with the body anew.
  useEffect(() => (isOpen ? body.open('actions', () => sheet.set(null)) : undefined), [body, sheet, isOpen])
  useCloseWhenGone([subject?.message], () => sheet.set(null))
  const title = subject && quoteLine(subject.message, text, photos)
  return (
    <ActionSheet
      visible={isOpen}
      title={title || text.chat.photo}
      actions={[]}
      onClose={() => sheet.set(null)}
      top={pick => subject && <Choices subject={subject} pick={pick} />}
    />
  )
}

function Choices({ subject, pick }: { subject: Subject; pick: (action: () => void) => void }) {
  const { text } = useI18n()
  const body = useBody()
  const { onMoreReactions } = body.actions
  const quick = useQuickReactions()
  const { height } = useWindowSize()
  const { message, options } = subject
  const { main, danger } = actionRows(options, text)
  const room = Math.max(LEAST_ROOM, height - titleBarInset() - AROUND_ROWS)
  // A sheet has no bubble to share the window with, so both limits are the same room.
  const { dense, listMax } = fitMenu({ main: main.length, danger: danger.length, roomy: room, full: room })
  // A sticker reaction that carries the same emoji does not count as mine, so its button is not
  // drawn as pressed.
  const isMine = (emoji: string) =>
    message.reactions?.some(each => each.mine && !each.sticker && each.emoji === emoji) ?? false
  return (
    <>
      <div className={css.reactions}>
        {quick.map(emoji => (
          <Pressable
            key={emoji}
            className={`${css.reaction} ${isMine(emoji) ? css.mine : ''}`}
            accessibilityLabel={emoji}
            aria-pressed={isMine(emoji)}
            onPress={() => pick(() => body.actions.onReact?.(message.id, emoji, null))}
          >
            {emoji}
          </Pressable>
        ))}
        {onMoreReactions && (
          <Pressable
            className={css.reaction}
            accessibilityLabel={text.reactionPicker.open}
            onPress={() => pick(() => onMoreReactions(message.id))}
          >
            <Icon name="add" size={24} />
          </Pressable>
        )}
      </div>
      <div className={css.rows} data-begins>
        <MessageActionList
          {...{ main, danger, dense, listMax }}
          run={row => pick(() => runFor(body, subject, row))}
        />
      </div>
    </>
  )
}
