/*
 * Shows the pinned message under the header and keeps it true to the chat. The pin is read by a
 * key made from the body and the conversation, and read again when my rights change or when the
 * pinned message vanishes from the loaded ones. While the message is loaded, its present words
 * replace those that came with the pin. A press leads to the message, and whoever may unpin gets a
 * button for that.
 */
import { useEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { PinnedMessage } from '@/lib/messenger/areas/pins'
import { useObjectionableFilter } from '@/lib/reactions/objectionable'
import { usePinned } from '@/providers/messenger/pins'
import { Glass } from '@/ui/backdrop/Glass'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import measures from '@/ui/chat/metrics.module.css'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './PinnedBar.module.css'
import { pinKey, pinnedLine, pinOrTell } from './pinning'

/** The pinned message, under the chat's header. */
export function PinnedBar() {
  const body = useBody()
  const conversation = body.use(now => now.conversation)
  const key = pinKey(body, conversation)
  // Until then nobody knows whether the topic has pins of its own.
  const { pinned, reload } = usePinned(key, conversation !== null || !body.topicId)
  // Undefined also when the pin is simply older than what is loaded, so its absence alone does not
  // mean that the message was deleted.
  const loaded = body.use(({ session }) => session.messages.find(({ id }) => id === pinned?.id))
  // What the pin says of me was true when it was read.
  const rights = JSON.stringify([conversation?.myRole, conversation?.myRights])
  // Rights are compared as text, since a new conversation object may hold the same ones. Starting
  // with the present text avoids a second read right after the first.
  const readWith = useRef(rights)
  useEffect(() => {
    if (conversation && readWith.current !== rights) void reload()
    readWith.current = rights
  }, [conversation, rights, reload])
  const seen = useRef<string>(undefined)
  // Only a pin that was loaded once and is now missing causes a reload. Forgetting its id first
  // keeps that to one reload for each time it vanishes.
  useEffect(() => {
    if (loaded) seen.current = loaded.id
    else if (pinned && seen.current === pinned.id) {
      seen.current = undefined
      void reload()
    }
  }, [loaded, pinned, reload])
  // Its words may have been edited since.
  return pinned && <Bar body={body} message={{ ...pinned, ...(loaded && { body: loaded.body }) }} />
}

/**
 * When the row is not among those shown, the view is moved to the message; otherwise the body is
 * asked to show it where it is. Only a topicId of exactly null counts as the general topic.
 */
function show(body: ChatBody, id: string) {
  // The general topic has only some of the chat's messages.
  const elsewhere = body.topicId === null && !body.now().rows.some(row => row.id === id)
  if (elsewhere) body.move({ focus: id })
  else body.showMessage(id)
}

function Bar({ body, message }: { body: ChatBody; message: PinnedMessage }) {
  const { text } = useI18n()
  const { chat } = text
  useObjectionableFilter()
  const words = pinnedLine(message, text)
  return (
    <Glass className={`${measures.pinShell} ${css.bar}`} contentClassName={`${measures.pin} ${css.pin}`}>
      <Pressable
        className={css.message}
        accessibilityLabel={`${chat.pinnedMessage}: ${words}`}
        onPress={() => show(body, message.id)}
      >
        <span className={`${measures.pinStripe} ${css.stripe}`} />
        <span className={css.texts}>
          <Txt variant="caption" tone="accent">
            {chat.pinnedMessage}
          </Txt>
          <Txt variant="callout" numberOfLines={1}>
            {words}
          </Txt>
        </span>
      </Pressable>
      {message.canUnpin && (
        <Pressable
          className={`${measures.pinClose} ${css.unpin}`}
          hitSlop={6}
          accessibilityLabel={chat.unpinAction}
          onPress={() => void pinOrTell(body, null)}
        >
          <Icon name="close" size={18} />
        </Pressable>
      )}
    </Glass>
  )
}
