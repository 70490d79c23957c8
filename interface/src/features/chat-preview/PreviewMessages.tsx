/*
 * Loads the newest messages of a chat together with its privacy and lists them, so that it can be
 * looked into before it is opened. Until both are there a spinner stands in; an empty or failed
 * answer becomes one pressable card. A tap on the list opens the chat, unless it belonged to a
 * scroll or to a photo. Two refs hold the times of those, and the tap handler compares them with
 * its own start.
 */
import { useEffect, useRef, useState } from 'react'
import { PhotoViewer } from '@/features/photos/entry'
import { useI18n } from '@/i18n/i18n'
import { isGuarded, keptPrivacy } from '@/lib/messenger/cache/privacies'
import { isSavedChat } from '@/lib/messenger/chat-title'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { whenAnswered } from '@/lib/timers'
import { useErrorText } from '@/providers/messenger/answers'
import { useContactNames, withMessageNames } from '@/providers/messenger/contact-names'
import { useMessenger } from '@/providers/messenger/context'
import { Glass } from '@/ui/backdrop/Glass'
import { Protected } from '@/ui/chat/Protected'
import { useHistoryTap } from '@/ui/chat/useHistoryTap'
import type { PreviewMessagesProps } from '@/ui/chat-list/ChatPreview'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import { peekSizes } from './media'
import { PreviewMessage } from './PreviewMessage'
import css from './PreviewMessages.module.css'

const MOST = 50
/** A press so soon after the list moved only stops it. */
const SETTLE_MS = 350

type Peeked = {
  /**
   * Tells whose messages these are, so an answer for an earlier chat can be recognised.
   */
  chatId: string
  messages: readonly MessageView[]
  isProtected: boolean
  /** Why there are none; null where the chat is empty. */
  error: unknown
}

/** Reads the newest messages, and nothing learns of it. */
function usePeeked(chatId: string): Peeked | null {
  const api = useMessenger()
  const [peeked, set] = useState<Peeked | null>(null)
  useEffect(() => {
    // A failed privacy request falls back to what `keptPrivacy` has, so it alone need not cost the
    // person the messages.
    const privacy = api.chatPrivacy(chatId).catch(() => keptPrivacy(chatId))
    // Messages and privacy are set in one go, so no message is drawn before it is known whether
    // the chat is guarded. On failure the chat counts as protected.
    return whenAnswered(
      Promise.all([api.listMessages(chatId), privacy]),
      ([list, how]) => set({ chatId, messages: list.slice(-MOST), isProtected: isGuarded(how), error: null }),
      error => set({ chatId, messages: [], isProtected: true, error }),
    )
  }, [api, chatId])
  // After a change of chat the state holds the old answer until the new one arrives. Giving null
  // meanwhile shows the spinner and not the messages of another chat.
  return peeked?.chatId === chatId ? peeked : null
}

/** The last messages of a chat as they look in it, without opening it. */
export function PreviewMessages({ chat, width, height, onOpen }: PreviewMessagesProps) {
  const { text } = useI18n()
  const names = useContactNames()
  const peeked = usePeeked(chat.id)
  const trouble = useErrorText(peeked?.error ?? null, text.common.retry)
  const [album, show] = useState<{ photos: readonly Attachment[]; index: number } | null>(null)
  // Refs and not state, as a scroll would otherwise draw the whole list again with each event.
  const movedAt = useRef(0)
  const photoAt = useRef(0)
  const tap = useHistoryTap(startedAt => {
    // For a tap begun at 1000, a scroll at 600 lets the chat open (600 <= 650), while one at 700
    // does not. A photo pressed at 1080 lies after the start, so that tap belongs to the viewer.
    // This needs the photo's handler to run before this one.
    if (photoAt.current < startedAt && movedAt.current <= startedAt - SETTLE_MS) onOpen()
  })
  if (!peeked)
    return (
      <div className={css.middle}>
        <Spinner size={28} />
      </div>
    )
  const messages = withMessageNames(peeked.messages, names)
  // A failed load also ends here, as its list is empty. The trouble then takes the place of the
  // usual words, and a press still opens the chat.
  if (!messages.length)
    return (
      <Pressable className={css.middle} accessibilityLabel={text.preview.open} onPress={onOpen}>
        <Glass strong className={css.empty}>
          {trouble ?? (isSavedChat(chat) ? text.chat.savedCopy : text.chats.noMessages)}
        </Glass>
      </Pressable>
    )
  const sizes = peekSizes({ width, height })
  return (
    <Protected on={peeked.isProtected}>
      <TabStop
        className={css.list}
        start="last"
        scrolls
        onScroll={() => {
          movedAt.current = Date.now()
        }}
        {...tap}
      >
        <div className={css.messages}>
          {messages.map((message, at) => (
            <PreviewMessage
              key={message.id}
              message={message}
              before={messages[at - 1]}
              kind={chat.kind}
              isProtected={peeked.isProtected}
              sizes={sizes}
              onPhoto={(photos, index) => {
                // Must be noted with the same clock as the tap's start, or the same touch would
                // open the chat as well.
                photoAt.current = Date.now()
                show({ photos, index })
              }}
            />
          ))}
        </div>
      </TabStop>
      <PhotoViewer album={album} locked={peeked.isProtected} onClose={() => show(null)} />
    </Protected>
  )
}
