/*
 * Shows a chat's last messages in a modal card, with a menu of actions below it. Whether there is
 * a `chat` decides if the modal is visible and if its content exists at all. Depending on the
 * layout, the card is placed by the row it came from or left to the stylesheet. The message list
 * comes in as a component, which is told the size it has to fill.
 */
import type { ComponentType, CSSProperties } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useSplitChats, useWindowSize } from '@/lib/layout'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { Glass } from '@/ui/backdrop/Glass'
import { AppModal } from '@/ui/kit/AppModal'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import '@/ui/kit/springs.css'
import { spacing } from '@/theme/tokens'
import { ChatAvatar } from '@/ui/chat/ChatAvatar'
import { ChatBackground } from '@/ui/chat/ChatBackground'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { useSheetRowTextStyle } from '@/ui/kit/text-direction'
import css from './ChatPreview.module.css'

/**
 * `label` is also the React key in the menu, so the actions of one preview need different labels.
 */
export type PreviewAction = { label: string; icon: IconName; danger?: boolean; onPress: () => void }

export type PreviewMessagesProps = {
  chat: ConversationRow
  /** What they stand in. */
  width: number
  /**
   * The same number sets the height of the card, so the list and its frame agree.
   */
  height: number
  onOpen: () => void
}

type Props = {
  /** None: closed. */
  chat: ConversationRow | null | undefined
  /** Beside an open chat the preview stands over the list, by this row of it. */
  row?: DOMRect
  /** Its last messages. */
  Messages: ComponentType<PreviewMessagesProps>
  /**
   * Called by a press outside the card and by the modal's own close request. Opening the chat or
   * running an extra action doesn't call it; the preview goes away when the caller clears `chat`.
   */
  onClose: () => void
  onOpen: (chatId: string) => void
  /**
   * One action or several: `[extra].flat()` turns both into a plain list, and the empty default
   * adds no rows.
   */
  extra?: PreviewAction | readonly PreviewAction[]
}

const WIDEST = 560

/** A look into a chat, and what can be done with it, without opening it. */
export function ChatPreview({ chat, row, Messages, onClose, onOpen, extra = [] }: Props) {
  const { text } = useI18n()
  const titleOf = useChatTitle()
  // Holds the rectangle itself, not a boolean, so testing it also tells TypeScript that `row`
  // exists. The hook has to come first: with `row &&` before it, it would be skipped on some
  // renders, which React forbids.
  const byRow = useSplitChats() && row
  const page = useWindowSize()
  // Beside an open chat the row sets the width. Otherwise it is the page up to `WIDEST`: 400 on a
  // page of 400 and 560 on one of 1200, less the spacing on both sides.
  const width = (byRow ? row.width : Math.min(WIDEST, page.width)) - 2 * spacing.md
  // 42% of the window, so 336 px of 800; rounding keeps the card on whole pixels.
  const height = Math.round(0.42 * page.height)
  return (
    <AppModal
      visible={Boolean(chat)}
      transparent
      animationType="fade"
      accessibilityLabel={chat ? titleOf(chat) : undefined}
      onRequestClose={onClose}
    >
      <Pressable
        className={css.surroundings}
        focusable={false}
        accessibilityLabel={text.common.cancel}
        onPress={onClose}
      />
      {chat && (
        <div
          className={`${css.place} ${byRow ? css.byRow : ''}`}
          style={
            byRow
              ? ({ '--top': `${row.top}px`, marginLeft: row.left, width: row.width } as CSSProperties)
              : undefined
          }
        >
          <div className={css.column}>
            <div className={css.card} style={{ height }}>
              <ChatBackground />
              <Messages chat={chat} width={width} height={height} onOpen={() => onOpen(chat.id)} />
              <Glass strong className={css.head} contentClassName={css.who}>
                <ChatAvatar chat={chat} size={32} />
                <span className={css.names}>
                  <Txt variant="calloutStrong" numberOfLines={1}>
                    {titleOf(chat)}
                  </Txt>
                  <span className={css.unseen}>
                    <Icon name="eye-off-outline" size={13} />
                    <Txt variant="caption" tone="muted" numberOfLines={1}>
                      {text.preview.notRead}
                    </Txt>
                  </span>
                </span>
              </Glass>
            </div>
            <Glass strong className={css.menu} contentClassName={css.rows}>
              <TabStop takesFocus>
                <Row label={text.preview.open} icon="chatbubble-outline" onPress={() => onOpen(chat.id)} />
                {[extra].flat().map(action => (
                  <Row key={action.label} {...action} />
                ))}
              </TabStop>
            </Glass>
          </div>
        </div>
      )}
    </AppModal>
  )
}

/**
 * `danger` changes nothing but the look; a row asks for no confirmation, so an action that needs
 * one must ask in its own `onPress`.
 */
function Row({ label, icon, danger, onPress }: PreviewAction) {
  return (
    <Pressable className={`${css.row} ${danger ? css.danger : ''}`} onPress={() => onPress()}>
      <Icon className={css.icon} name={icon} size={20} />
      <Txt className={css.label} numberOfLines={1} style={useSheetRowTextStyle()}>
        {label}
      </Txt>
    </Pressable>
  )
}
