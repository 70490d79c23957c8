/*
 * Shows a chat in its plainest form: a header, the messages, who is typing, and a field. The
 * conversation and its messages come as separate answers, so either can be there before the other.
 * The field appears once the conversation is known, unless canPost is exactly false; a missing
 * canPost doesn't hide it. Unread messages are marked as read only while the screen has the focus.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { TAB_BAR_SPACE, useWideNav } from '@/lib/layout'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { useMessenger } from '@/providers/messenger/context'
import { useEscapeSteps } from '@/router/back'
import { useFocused } from '@/router/router'
import { IconButton } from '@/ui/kit/IconButton'
import { NavHeader } from '@/ui/kit/NavHeader'
import { FieldBox, TextInput } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import css from './PlainChat.module.css'
import { useAnswer } from './useAnswer'

function Media({ attachment: { kind, url, name, width, height, posterUrl } }: { attachment: Attachment }) {
  // Width and height let the browser reserve the right room before the image has loaded, so the
  // messages below don't jump.
  if (kind === 'image') return <img className={css.media} src={url} width={width} height={height} alt="" />
  if (kind === 'file')
    return (
      <a href={url} download={name}>
        {name}
      </a>
    )
  // For the kinds that are left, the value itself serves as the element's tag name. A new kind
  // that isn't an HTML media element needs its own branch above.
  const Player = kind
  return <Player className={css.media} src={url} controls preload="metadata" {...{ poster: posterUrl }} />
}

/**
 * The sender's name needs both a group and somebody else's message. A sticker is shown as its
 * emoji, or as a general text if it has none, and then the body isn't drawn.
 */
function Bubble({ message, named }: { message: MessageView; named: boolean }) {
  const { text } = useI18n()
  // System messages leave early: they get neither a bubble nor a name nor attachments.
  if (message.system) return <Txt className={css.system}>{message.body}</Txt>
  return (
    <article className={`${css.bubble} ${message.mine ? css.mine : ''}`}>
      {named && !message.mine && (
        <Txt variant="calloutStrong" style={{ color: message.senderColor }}>
          {message.senderName}
        </Txt>
      )}
      {message.attachments?.map(attachment => (
        <Media key={attachment.url} attachment={attachment} />
      ))}
      {message.sticker ? (message.stickerEmoji ?? text.chats.previewSticker) : message.body}
    </article>
  )
}

function Field({ conversationId }: { conversationId: string }) {
  const api = useMessenger()
  const { text } = useI18n()
  const [words, setWords] = useState('')
  const send = async () => {
    const body = words.trim()
    if (!body) return
    // Emptied before the wait, so that writing can go on meanwhile and a second press doesn't send
    // the same words again.
    setWords('')
    try {
      await api.sendMessage(conversationId, body)
    } catch (error) {
      // Puts the words back untrimmed, but only into an empty field: after "hello" fails, an empty
      // field gets "hello" again, while a newly typed "next" stays.
      setWords(newer => newer || words)
      notice(text.common.error, errorText(error))
    }
  }
  return (
    <footer className={css.foot}>
      <FieldBox className={css.field}>
        <TextInput
          value={words}
          onChangeText={setWords}
          onSubmitEditing={send}
          placeholder={text.chat.placeholder}
        />
      </FieldBox>
      <IconButton icon="arrow-up" tone="brand" accessibilityLabel={text.chat.send} onPress={send} />
    </footer>
  )
}

function useTypists(conversationId: string) {
  const api = useMessenger()
  const [names, setNames] = useState<string[]>([])
  // What watchTyping returns is the effect's cleanup, so the watch on one chat ends before that on
  // another begins.
  useEffect(
    () => api.watchTyping(conversationId, typists => setNames(typists.map(({ name }) => name))),
    [api, conversationId],
  )
  return names
}

type Props = { id: string; covered?: boolean; onClose?: () => void }

/** A chat's newest messages and a field to write. */
export function PlainChat({ id, covered = false, onClose }: Props) {
  const api = useMessenger()
  const focused = useFocused()
  const { text, fill } = useI18n()
  // The callback stays the same function until the id changes; written inline without useCallback,
  // it would be a new question at each render.
  const conversation = useAnswer(useCallback(api => api.getConversation(id), [id]))
  const messages = useAnswer(useCallback(api => api.listMessages(id), [id]))
  const typists = useTypists(id)
  // Counts as 0 until the conversation is there, so nothing is marked as read before that.
  const unread = conversation?.unread ?? 0
  const screen = useRef<HTMLElement>(null)
  const close = () => {
    onClose?.()
    return true
  }
  useEscapeSteps([close], Boolean(onClose) && !covered, screen)
  // The tab bar floats over the foot of a pane, but not of a screen.
  const free = useWideNav() || !onClose ? undefined : TAB_BAR_SPACE

  useEffect(() => {
    // Runs again when the count or the focus changes: if unread goes from 0 to 2 in the
    // background, the mark waits until the screen is focused.
    if (focused && unread > 0) void api.markRead(id)
  }, [api, id, focused, unread])

  return (
    <main ref={screen} className={css.screen} style={{ paddingBottom: free }}>
      <NavHeader
        title={conversation === null ? text.chat.fallbackTitle : conversation?.title}
        onBack={onClose}
      />
      <div className={css.history}>
        <div className={css.messages}>
          {messages?.map(message => (
            <Bubble key={message.id} message={message} named={conversation?.kind === 'group'} />
          ))}
          <Txt className={css.typing} variant="callout" tone="muted" role="status">
            {typists.length > 0 && fill(text.chat.typing, { names: typists.join(', ') })}
          </Txt>
        </div>
      </div>
      {conversation && conversation.canPost !== false && <Field conversationId={id} />}
    </main>
  )
}
