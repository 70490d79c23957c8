/*
 * Draws the chat beside a game: a head, the lines and a field to write in. It holds no state: the
 * typed text comes from the caller and goes back through onType, and the button and the Enter key
 * both call onSend. Lines picks what is shown and whether senders are named, and Line draws a
 * single message.
 */
import { memo } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { MessageView } from '@/lib/messenger/records/message'
import { entryId } from '@/lib/messenger/send-queue'
import { useTheme } from '@/theme/provider'
import { nameTone } from '@/theme/tokens'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { TextInput } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import css from './GameChat.module.css'
import { gameChatLine } from './lines'

/**
 * Limits what is drawn, not what is looked at: the senders are counted over all messages. Of 120
 * messages, numbers 21 to 120 are drawn.
 */
const MOST_LINES = 100
const LONGEST = 4000

type Props = {
  messages: readonly MessageView[]
  typed: string
  onType: (text: string) => void
  onSend: () => void
  onClose?: () => void
}

/**
 * Each typed letter renders this again. Lines is memoised on the messages alone, so the list is
 * left as it is while they stay the same array.
 */
export function Panel({ messages, typed, onType, onSend, onClose }: Props) {
  const { games, chat } = useI18n().text
  return (
    <>
      <header className={css.head}>
        <Icon name="chatbubbles-outline" size={20} />
        <Txt className={css.title} variant="headline" role="heading" aria-level={2}>
          {games.chatTitle}
        </Txt>
        {onClose && (
          <Pressable className={css.close} accessibilityLabel={games.chatClose} onPress={onClose}>
            <Icon name="chevron-down" size={20} />
          </Pressable>
        )}
      </header>
      <Lines messages={messages} />
      <div className={css.composer}>
        <TextInput
          className={css.input}
          value={typed}
          onChangeText={onType}
          onSubmitEditing={onSend}
          placeholder={chat.placeholder}
          accessibilityLabel={chat.placeholder}
          maxLength={LONGEST}
          enterKeyHint="send"
        />
        <Pressable
          className={css.send}
          accessibilityLabel={games.chatSend}
          disabled={!typed.trim()}
          onPress={onSend}
        >
          <Icon name="arrow-up" size={20} />
        </Pressable>
      </div>
    </>
  )
}

/** The newest at the foot, where the list keeps its place. */
const Lines = memo(function Lines({ messages }: Pick<Props, 'messages'>) {
  const { games } = useI18n().text
  if (!messages.length) return <Txt className={css.empty}>{games.chatEmpty}</Txt>
  // Collects the distinct senders other than this person; messages without a sender id add nobody.
  // Names appear from two such senders on, so with a single partner the lines stay bare. The list
  // is then reversed on a copy, which leaves the array of the feed untouched and puts the newest
  // first in the document.
  const others = new Set(messages.flatMap(({ mine, senderId }) => (mine || !senderId ? [] : [senderId])))
  return (
    <TabStop className={css.lines} role="log" scrolls>
      {messages
        .slice(-MOST_LINES)
        .toReversed()
        .map(message => (
          <Line key={entryId(message.id)} message={message} named={others.size > 1} />
        ))}
    </TabStop>
  )
})

const Line = memo(function Line({ message, named }: { message: MessageView; named: boolean }) {
  const { text } = useI18n()
  const { photos } = useFormat()
  const { scheme } = useTheme()
  const { mine, system, status, senderName, senderNameColor, senderColor } = message
  // A system message has neither sender nor status to show, so it leaves before the bubble is
  // built.
  if (system) return <Txt className={css.system}>{message.body}</Txt>
  return (
    <div className={css.line} data-mine={mine || undefined} data-status={status}>
      {named && !mine && senderName && (
        <span className={css.name} style={{ color: nameTone(senderNameColor, scheme) ?? senderColor }}>
          {senderName}
        </span>
      )}
      {gameChatLine(message, text, photos)}
      {status === 'failed' && <span className={css.failed}>{text.games.chatFailed}</span>}
    </div>
  )
})
