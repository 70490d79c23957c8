import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { useAuth } from '@/providers/auth/auth'
import { useChatListActions, useInList } from '@/providers/messenger/chat-list/chat-list'
import { useContactNames, withConversationName, withMessageNames } from '@/providers/messenger/contact-names'
import { useMessenger } from '@/providers/messenger/context'
import { useFocused } from '@/router/router'
import { followMembers } from './conversation'
import { openChat } from './open-chat'
import type { Around } from './room'
import type { ChatSession } from './session'

/**
 * One open chat. With `focusId` it opens around that message; `topic`: one topic of a group, null the general one.
 * `leaveFocus` is called once it needn't stand there any longer. Whoever calls it is keyed by account, chat and topic: it stays with those it was born with.
 */
export function useChat(
  chatId: string,
  focusId: string | null = null,
  topic?: string | null,
  leaveFocus = () => {},
  topicsAsOne = false,
): ChatSession {
  const api = useMessenger()
  const me = useAuth().profile?.id ?? null
  const { text } = useI18n()
  const format = useFormat()
  const { markReadLocally, tellSeen } = useChatListActions()
  const around: Around = {
    api,
    me,
    focusId,
    leaveFocus,
    topicsAsOne,
    text,
    format,
    markReadLocally,
    tellSeen,
  }

  const [chat] = useState(() => openChat(chatId, topic, around))
  const { room, operations } = chat
  if (import.meta.env.DEV && (chatId !== room.chatId || topic !== room.topic || me !== room.around.me))
    console.error('useChat got another chat, topic or account: key its host by them')
  room.around = around

  const inFront = useFocused()
  useLayoutEffect(() => chat.watch(), [chat])
  useLayoutEffect(() => (inFront ? chat.show() : undefined), [chat, inFront])
  // biome-ignore lint/correctness/useExhaustiveDependencies: both are read from what surrounds the room
  useEffect(() => chat.enter(), [chat, api, focusId])

  const listed = useInList(chatId)
  useEffect(() => {
    if (!listed) return
    if (room.now().missingFor) operations.reloadMessages()
    // Once it leaves the list it may be gone for good: only the server can tell.
    return operations.reloadMessages
  }, [listed, room, operations])

  const state = useStore(room.state)
  const { conversation, messages, missingFor, ...rest } = state
  const hasMembers = conversation !== null && conversation.kind !== 'dm'
  // biome-ignore lint/correctness/useExhaustiveDependencies: another messenger tells anew
  useEffect(() => (hasMembers ? followMembers(room) : undefined), [room, api, hasMembers])

  const names = useContactNames()
  return {
    ...rest,
    ...operations,
    messages: useMemo(() => withMessageNames(messages, names), [messages, names]),
    conversation: withConversationName(conversation, names),
    missing: missingFor === api,
  }
}
