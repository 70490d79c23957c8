/*
 * Shows the messages of one chat next to a running game and sends to it. GameChat takes the shared
 * feed of that chat if there is one, and otherwise lets OwnTalk load its own; either way Talk gets
 * the same pair of messages and send. Talk holds the typed words and reports new lines to
 * onIncoming, also while the panel is closed.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { type ChatFeed, useSharedChatFeed } from '@/lib/chat-feed/chat-feed'
import { haptics } from '@/lib/haptics'
import { useAuth } from '@/providers/auth/auth'
import { useChat } from '@/providers/messenger/chat/use-chat'
import { FocusContext, useFocused } from '@/router/router'
import { useChatPresence } from '@/ui/chat/useChatPresence'
import { AppModal } from '@/ui/kit/AppModal'
import { SheetBackdrop, SheetRise } from '@/ui/kit/sheet'
import css from './GameChat.module.css'
import { gameChatLine, newestIncoming } from './lines'
import { Panel } from './Panel'

type Props = {
  conversationId: string
  /** Beside the game, or over it from below. */
  variant: 'side' | 'sheet'
  open: boolean
  onClose?: () => void
  /** Gets the newest line of the others. */
  onIncoming?: (line: string) => void
}

/** The chat that a game belongs to. It reads and writes in that chat where it is open beneath the game. */
export function GameChat(props: Props) {
  // Moving between the shared feed and an own one mounts Talk anew, which empties the typed words
  // and forgets what was seen.
  const shared = useSharedChatFeed(props.conversationId)
  const me = useAuth().profile?.id
  const inFront = useFocused()
  if (shared) return <Talk key="shared" {...props} feed={shared} />
  return (
    // What nobody has open is not read.
    <FocusContext value={inFront && props.open}>
      <OwnTalk key={`${me} ${props.conversationId}`} {...props} />
    </FocusContext>
  )
}

/**
 * The key above mounts this anew for another account or chat, so no draft crosses over. Presence
 * is a component of its own because a hook can't be called conditionally: it runs just while the
 * panel is open.
 */
function OwnTalk(props: Props) {
  const { messages, send } = useChat(props.conversationId, null, undefined, undefined, true)
  return (
    <>
      {props.open && <Presence id={props.conversationId} />}
      <Talk {...props} feed={{ messages, send: text => send(text, null) }} />
    </>
  )
}

function Presence({ id }: { id: string }) {
  useChatPresence(id)
  return null
}

function useIncoming({ messages }: ChatFeed, onIncoming: Props['onIncoming']) {
  const { text } = useI18n()
  const { photos } = useFormat()
  const seen = useRef<string>(undefined)
  // Compares the newest id with the one seen last. The first filled list only sets the mark, so
  // old messages are not announced. If 2 was seen and 3 from another and 4 of one's own arrive
  // together, 3 is told and the mark moves to 4.
  const look = useEffectEvent(() => {
    const newest = messages.at(-1)?.id
    if (newest === undefined || newest === seen.current) return
    const incoming = seen.current === undefined ? undefined : newestIncoming(messages, seen.current)
    seen.current = newest
    if (incoming) onIncoming?.(gameChatLine(incoming, text, photos))
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the messages is looked at
  useEffect(() => look(), [messages])
}

function Talk({ variant, open, onClose, onIncoming, feed }: Props & { feed: ChatFeed }) {
  const { games } = useI18n().text
  // It outlives the closed sheet.
  const [typed, type] = useState('')
  useIncoming(feed, onIncoming)
  const say = () => {
    // Enter reaches this even with blank text, so the check is needed beside the disabled button.
    // The field is cleared without waiting for the sending.
    const words = typed.trim()
    if (!words) return
    haptics.tap()
    type('')
    void feed.send(words)
  }
  const panel = <Panel messages={feed.messages} typed={typed} onType={type} onSend={say} onClose={onClose} />
  if (variant === 'side') return open && <aside className={css.side}>{panel}</aside>
  return (
    <AppModal
      visible={open}
      transparent
      animationType="fade"
      accessibilityLabel={games.chatTitle}
      onRequestClose={onClose}
    >
      <SheetBackdrop onPress={() => onClose?.()} />
      <SheetRise className={css.sheet}>{panel}</SheetRise>
    </AppModal>
  )
}
