/*
 * Draws one message of a secret chat: a notice for a screenshot, otherwise a bubble with its
 * quote, photo or file, text, time and, for one's own, a status icon. The bubble shares one press
 * handler with the line that says a message failed, and hands menus and opened photos up to its
 * caller. Quote alone reads the list of messages, from a store, so the memoised bubble isn't drawn
 * anew each time the list changes.
 */
import { memo } from 'react'
import { type Readable, useStore } from '@/lib/store'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { preview } from '../engine/preview'
import type { SecretMessage } from '../engine/records'
import { retrySecret } from '../secret'
import { useSecretTexts } from '../texts'
import css from './SecretBubble.module.css'
import { SecretFile } from './SecretFile'
import { SecretPhoto } from './SecretPhoto'
import { clockTime } from './shown'

type Messages = Readable<readonly SecretMessage[] | null>

type Props = {
  message: SecretMessage
  messages: Messages
  onMenu: (message: SecretMessage) => void
  onOpenPhoto: (photo: { id: string; address: string }) => void
}

const STATUS = {
  sending: 'time-outline',
  sent: 'checkmark',
  failed: 'alert-circle',
  read: 'checkmark-done',
} as const

/** The answered message, while it is there. */
function Quote({ id, messages }: { id: string; messages: Messages }) {
  // Undefined while the list is null or once the answered message has gone; the quote then draws
  // nothing and the answer stands by itself.
  const answered = useStore(messages, list => list?.find(message => message.id === id))
  return (
    answered && (
      <div className={css.quote}>
        <Txt variant="caption" tone="muted" numberOfLines={2}>
          {preview(answered)}
        </Txt>
      </div>
    )
  )
}

export const SecretBubble = memo(function SecretBubble({ message, messages, onMenu, onOpenPhoto }: Props) {
  const texts = useSecretTexts()
  const { kind, mine, status, text, reply, at } = message
  if (kind === 'screenshot')
    return (
      <Txt variant="caption" tone="muted" className={css.notice}>
        📸 {mine ? texts.screenshotMine : texts.screenshot}
      </Txt>
    )
  const failed = mine && status === 'failed'
  const menu = () => onMenu(message)
  const open = (address: string) => onOpenPhoto({ id: message.id, address })
  // `detail` is the click count: 0 for a press from the keyboard, 1 or more from a pointer. So a
  // failed message is retried by either, while on any other a pointer press does nothing and the
  // keyboard opens the menu.
  function press({ detail }: { detail: number }) {
    if (failed) void retrySecret(message).catch(() => {})
    // By keyboard, which may have no key for menus.
    else if (!detail) menu()
  }
  // In a text bubble this stays plain text, as the bubble itself is the button; the other kinds
  // have the role 'none', so there it gets a Pressable of its own.
  const notSent = (
    <Txt variant="caption" tone="danger">
      {texts.failed}
    </Txt>
  )
  return (
    <div className={`${css.line} ${mine ? css.own : ''}`}>
      <Pressable
        accessibilityRole={kind === 'text' ? 'button' : 'none'}
        className={`${css.bubble} ${mine ? css.mine : css.theirs}`}
        data-contrast="edge"
        data-testid={`secret-bubble-${kind}`}
        onPress={press}
        onMenu={menu}
      >
        {reply && <Quote id={reply} messages={messages} />}
        {kind === 'photo' && <SecretPhoto message={message} onOpen={open} onMenu={menu} />}
        {(kind === 'file' || kind === 'voice') && <SecretFile message={message} onMenu={menu} />}
        {text && <Txt className={css.text}>{text}</Txt>}
        <span className={css.foot}>
          {clockTime(at)}
          {mine && (
            <span className={failed ? css.alert : ''} data-testid={`secret-status-${status}`}>
              <Icon name={STATUS[status]} size={15} />
            </span>
          )}
        </span>
        {failed && (kind === 'text' ? notSent : <Pressable onPress={press}>{notSent}</Pressable>)}
      </Pressable>
    </div>
  )
})
