import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useShareChatFeed } from '@/lib/chat-feed/chat-feed'
import { listenGameResults } from '@/lib/chat-feed/game-results'
import { notice } from '@/lib/dialogs'
import { commitDrafts } from '@/lib/drafts/texts'
import { isGuarded } from '@/lib/messenger/cache/privacies'
import { chatKey, isDraft } from '@/lib/messenger/ids'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { isClosedFor, isReadOnly, mustSubscribe } from '@/lib/messenger/rights'
import { entryId } from '@/lib/messenger/send-queue'
import { whenAnswered } from '@/lib/timers'
import { useAuth } from '@/providers/auth/auth'
import type { ChatSession } from '@/providers/messenger/chat/session'
import { useChat } from '@/providers/messenger/chat/use-chat'
import { useMessenger } from '@/providers/messenger/context'
import { isRemovedHere, useTopics } from '@/providers/messenger/topics'
import { useStillHere } from '@/router/router'
import { noteOpenChat } from './begun-over'
import type { ChatNow } from './chat-body'
import type { ChatPlace, ChatViewProps } from './chat-props'
import { createBody, type Given, type OwnBody } from './create-body'
import { useKeptForPerson } from './move-kept'
import { chatParts } from './parts'
import { useChatPresence } from './useChatPresence'
import { useHistoryRows } from './useHistoryRows'
import { useLetGoOldest } from './useLetGoOldest'
import { useOnReturn } from './useOnReturn'
import { usePrivacy } from './usePrivacy'
import { useWaitForPlace } from './useWaitForPlace'

export type BodyProps = ChatViewProps & {
  /** In a pane: goes to another place in the chat. */
  onPlace?: (place: ChatPlace) => void
}

const GENERAL_TOPIC = 'general'

const topicIdOf = (topic?: string) => (topic === GENERAL_TOPIC ? null : topic)

/** The message that the history stands around: the one that was jumped to last, or the one that one came for. */
function useFocusPoint(wanted: string | undefined) {
  const [jump, setJump] = useState<{ to: string | null; from?: string } | null>(null)
  const focusLocally = (to: string | null) => setJump({ to, from: wanted })
  return { focus: jump && jump.from === wanted ? jump.to : (wanted ?? null), focusLocally }
}

/** The shown topic, if it is one of its own, and whether it was deleted. */
function useShownTopic(id: string, isForum: boolean, topicId: string | null | undefined) {
  const { topics, fresh, error } = useTopics(id, isForum)
  const shownTopic = topics.find(topic => topic.id === topicId)
  const deleted = isForum && typeof topicId === 'string' && fresh && !error && !shownTopic
  return { shownTopic, deleted }
}

const isWhole = (group: ConversationView | null) => group?.kind === 'group' && group.topicsOn === false

type InTopic = {
  conversation: ConversationView | null
  /** The message that one came for. */
  wanted?: string
  isForum: boolean
  deleted: boolean
  busy: boolean
}

/** A topic that was deleted, or a group that has no more of them, sends the person back. */
function useLeaveTopic(body: OwnBody, { conversation, wanted, isForum, deleted, busy }: InTopic) {
  const { topics: texts } = useI18n().text
  const wasForum = useRef(false)
  const leave = useEffectEvent(() => {
    if (deleted && !isRemovedHere(body.topicId!)) notice(texts.gone)
    body.leaveTopic()
  })
  const stillHere = useStillHere()
  const showAll = useEffectEvent((group: ConversationView | null) => {
    if (isWhole(group) && stillHere()) body.move({ focus: wanted }, 'replace')
  })
  const strays = body.topic !== undefined && isWhole(conversation)
  useEffect(() => {
    if (busy) return
    if (deleted || (body.topic && wasForum.current && !isForum)) leave()
    // An old address. What is stored of the group may be older still.
    else if (strays) return whenAnswered(body.api().getConversation(body.id), group => showAll(group))
    wasForum.current ||= isForum
  }, [body, deleted, isForum, strays, busy])
}

/** What games and mini-apps of this conversation get of its open chat. */
function useChatOffers(id: string, { messages, send }: ChatSession, isWhole: boolean) {
  const say = (text: string) => send(text, null)
  useShareChatFeed(id, messages, say, isWhole)
  const sayResult = useEffectEvent((result: string) => void say(result))
  useEffect(() => listenGameResults(id, result => sayResult(result)), [id])
}

function viewOf(
  { missing, loading, failed, messages }: ChatSession,
  conversation: ConversationView | null,
  { waits, isTopicList, isEmpty }: { waits: boolean; isTopicList: boolean; isEmpty: boolean },
): ChatNow['view'] {
  if (missing && !loading) return 'missing'
  if (isTopicList) return 'topics'
  // What was written here meanwhile is seen at once.
  const wrote = messages.some(({ id }) => isDraft(entryId(id)))
  if (waits || (loading && !wrote)) return 'loading'
  if (mustSubscribe(conversation)) return 'join'
  if (!isEmpty) return 'messages'
  if (failed) return 'failed'
  return conversation?.peerIsBot ? 'bot' : 'empty'
}

/** Without one, a group's topics are read as one chat. */
const hasTopicList = () => chatParts().some(({ Middle }) => Middle?.topics)

/** Opens the chat and everything that follows it, and gives what its views share. */
export function useChatBody(props: BodyProps): OwnBody {
  const { id, share, openComments, embedded = false, covered = false, onPlace } = props
  const topic = props.topic || undefined
  const topicId = topicIdOf(topic)
  const { focus, focusLocally } = useFocusPoint(props.focus)

  const session = useChat(id, focus, topicId, () => focusLocally(null), !hasTopicList())
  const { conversation } = session
  const isForum = conversation?.kind === 'group' && conversation.topicsOn === true
  const { rows, keepParents } = useHistoryRows(id, session, conversation?.kind === 'group')
  const privacy = usePrivacy(id)
  const waits = useWaitForPlace(id, session)
  const { shownTopic, deleted } = useShownTopic(id, isForum, topicId)
  useChatPresence(id)
  useChatOffers(id, session, !topic && !focus)

  const writes = !conversation || !isReadOnly(conversation)
  /** `busy`: neither topics nor their end take away what is being said, or the photos that are being looked through. */
  const whatIsGiven = (busy: boolean): Given => ({
    session,
    conversation,
    view: viewOf(session, conversation, {
      waits,
      isTopicList: isForum && !topic && !focus && !busy && hasTopicList(),
      isEmpty: !rows.length,
    }),
    shownTopic,
    focus,
    share,
    openComments,
    covered,
    privacy: privacy ?? null,
    guarded: isGuarded(privacy),
    canCompose: writes && (busy || !isClosedFor(conversation, shownTopic)),
    rows,
  })
  const { text } = useI18n()
  const me = useAuth().profile
  const outside = { onPlace, focusLocally, cameFor: props.focus, pane: props, text, api: useMessenger(), me }
  const [body] = useState(() =>
    createBody({ id, chatKey: chatKey(id, topicId), embedded, topic, topicId }, whatIsGiven(false), outside),
  )
  const busy = body.use(({ layers }) => layers.has('recording') || layers.has('album'))
  const given = whatIsGiven(busy)
  useLayoutEffect(() => body.tell(given, outside))

  useLeaveTopic(body, { conversation, wanted: props.focus, isForum, deleted, busy })
  useLayoutEffect(() => noteOpenChat(body), [body])
  useLetGoOldest(body, keepParents)

  // Not before the composer has gone, which keeps them.
  const canCompose = body.use(now => now.canCompose)
  useEffect(() => {
    if (!canCompose) body.set({ reply: null, quote: null, editing: null })
  }, [body, canCompose])
  useEffect(
    () => () => {
      commitDrafts()
      body.stop()
    },
    [body],
  )
  // After what is written at the end.
  useKeptForPerson(body)
  // Others may have renamed the chat or changed my rights in it.
  useOnReturn(() => void session.refreshConversation().catch(() => {}))
  return body
}
