/*
 * Draws the head of a chat: the ways out, the avatar with title and a line below, and a strip
 * underneath. State comes from the chat's body, and features put their controls in through slots.
 * Identity decides what is named and where a press leads, and hands its lower line to Typing,
 * which replaces it while somebody writes. Until the conversation is there, fallbacks fill the
 * title and the avatar.
 */
import { memo, type ReactNode } from 'react'
import { type Formatter, useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { isGonePeer, isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { useByClock } from '@/lib/today'
import { usePersonNote } from '@/providers/messenger/person-notes'
import { goBack } from '@/router/back'
import { router } from '@/router/router'
import { BotBadge } from '@/ui/badges/BotBadge'
import { VerifiedBadge } from '@/ui/badges/VerifiedBadge'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { AvatarDecor } from '@/ui/orbits/AvatarDecor'
import { autoDeleteLabel } from './auto-delete'
import css from './ChatHeader.module.css'
import type { ChatBody } from './chat-body'
import type { ChatViewProps } from './chat-props'
import { HeaderBar, Way } from './HeaderBar'
import { Slots, useSlots } from './slots'
import { useChatTitle } from './useChatTitle'
import { useOnline } from './useOnline'

type Props = Pick<ChatViewProps, 'focus' | 'onOpenIdentity' | 'onClose'> & { body: ChatBody }

/** Whose chat it is, what they do right now, and the ways out; under it what the chat has at hand. */
export const ChatHeader = memo(function ChatHeader({ body, focus, onOpenIdentity, onClose }: Props) {
  const { chat, topics } = useI18n().text
  const { embedded, topic } = body
  // The strict comparison makes a conversation that isn't there yet count as one without topics.
  const isForum = body.use(now => now.conversation?.topicsOn === true)
  const slots = useSlots('Head', ['field', 'search', 'calls', 'menu'])
  // A field takes the place of the identity and of all other slots, so it has the bar to itself
  // between the ways out.
  const field = slots.find(({ name }) => name === 'field')
  // On a screen of its own the chat goes back through the router. Embedded, it shows the arrow
  // only inside a topic or at a focus, and body.move({}) asks for the chat with neither. The label
  // follows where that leads: to the list of topics, or in a chat without topics to the latest
  // messages.
  return (
    <>
      <HeaderBar>
        {!embedded && <Way icon="chevron-back" label={chat.back} onPress={() => goBack()} />}
        {embedded && (topic || focus) && (
          <Way
            icon="chevron-back"
            label={topic || isForum ? topics.listTitle : chat.toLatest}
            onPress={() => body.move({})}
          />
        )}
        {field ? (
          <field.View />
        ) : (
          <>
            <Identity body={body} onOpen={onOpenIdentity} />
            {slots.map(({ name, View }) => (
              <View key={name} />
            ))}
          </>
        )}
        {embedded && onClose && <Way icon="close" label={chat.closeChat} onPress={onClose} />}
      </HeaderBar>
      <Slots place="Strip" names={['playback', 'tabs', 'pinned']} />
    </>
  )
})

/** The line under the name while nobody types. */
function subtitleOf(
  chat: ConversationView,
  { members, presence, subscribers }: Formatter,
  text: { saved: string; bot: string },
) {
  // The order counts: after the first two checks only direct chats should remain, and the saved
  // one is caught before anything is said about a peer. For somebody who is gone the line is
  // empty, and Identity drops it when joining.
  if (chat.kind === 'channel') return subscribers(chat.membersCount)
  if (chat.kind === 'group') return members(chat.membersCount)
  if (isSavedChat(chat)) return text.saved
  if (isGonePeer(chat)) return ''
  return chat.peerIsBot ? text.bot : presence(chat.peerLastSeenAt)
}

function Identity({ body, onOpen }: { body: ChatBody; onOpen: ChatViewProps['onOpenIdentity'] }) {
  const { text } = useI18n()
  const format = useFormat()
  const titleOf = useChatTitle()
  const conversation = body.use(now => now.conversation)
  const shownTopic = body.use(now => now.shownTopic)
  // As a const, this also narrows `conversation` for TypeScript, so the uses of peerId below need
  // no null check of their own.
  const isDirect = conversation?.kind === 'dm'
  const saved = conversation !== null && isSavedChat(conversation)
  const isBot = Boolean(isDirect && conversation.peerIsBot)
  // Only a direct chat whose peer isn't a bot hands over a last-seen time; all others pass null.
  const online = useOnline(isDirect && !isBot ? conversation.peerLastSeenAt : null)
  const note = usePersonNote(isDirect ? conversation.peerId : null)

  const chatTitle = conversation ? titleOf(conversation) : text.chat.fallbackTitle
  // Stays undefined when body.topic is. Inside a topic, a topicId of null means the general one,
  // and a topic whose title isn't there yet gives ''. As ?? lets '' through, the title is then
  // blank for a moment instead of showing the chat's name.
  const topicTitle = body.topic && (body.topicId === null ? text.topics.general : (shownTopic?.title ?? ''))
  const subtitle = useByClock(() =>
    conversation
      ? subtitleOf(conversation, format, { saved: text.chat.savedCopy, bot: text.bots.badge })
      : '',
  )
  const title = topicTitle ?? chatTitle
  // Inside a topic the chat's name moves down here: topic "Maps" in the group "Hikers" gives the
  // title "Maps" with "Hikers" below. Empty parts are dropped, so no separator is left over.
  const below = [topicTitle === undefined ? subtitle : chatTitle, note].filter(Boolean).join(' · ')

  // Has to fit the kind chosen in open(): a person's id for 'person', the conversation's own for
  // 'about'.
  const id = isDirect ? conversation.peerId : conversation?.id
  // Behind saved messages, or whoever is gone, there is nobody.
  const nobody = conversation !== null && !id

  // The button is disabled only once it is known that there is nobody. Before the conversation is
  // there, a press does get here without an id and must do nothing. Embedded, onOpen takes the
  // target if given; otherwise it gets a screen of its own.
  function open() {
    if (!id) return
    const kind = isDirect ? 'person' : 'about'
    if (body.embedded && onOpen) onOpen({ kind, id })
    else router.push({ pathname: `/${kind}/[id]`, params: { id } })
  }
  return (
    <Pressable
      className={css.identity}
      title={nobody ? undefined : isDirect ? text.chat.headerHintPerson : text.chat.headerHint}
      disabled={nobody}
      onPress={open}
    >
      <AvatarDecor
        size={40}
        worn={34}
        decoration={conversation?.decoration}
        label={conversation?.initials || '·'}
        color={conversation?.avatarColor ?? 'var(--accent)'}
        url={conversation?.avatarUrl}
        online={online}
        group={conversation?.kind === 'group'}
        channel={conversation?.kind === 'channel'}
        saved={saved}
      />
      <span className={css.texts}>
        <span className={css.title}>
          <Txt variant="bodyStrong" numberOfLines={1}>
            {title}
            <span className={css.read}>, </span>
          </Txt>
          <PrivacyBadges body={body} />
          {isBot && topicTitle === undefined && <BotBadge label={text.bots.badge} />}
          {conversation && topicTitle === undefined && (
            <VerifiedBadge conversationId={conversation.id} size={15} explain />
          )}
        </span>
        <Typing body={body}>
          <Txt variant="caption" tone={online && !topicTitle ? 'positive' : 'muted'} numberOfLines={1}>
            {below}
          </Txt>
        </Typing>
      </span>
    </Pressable>
  )
}

function PrivacyBadges({ body }: { body: ChatBody }) {
  const { text, fill } = useI18n()
  const privacy = body.use(now => now.privacy)
  // Until the settings are there, no badge is shown.
  if (!privacy) return null
  const { autoDeleteSeconds, protected: guarded } = privacy
  // The icon alone shows only that messages expire; the period is told in its label.
  const value = autoDeleteLabel(autoDeleteSeconds, text.vanish)
  return (
    <>
      {autoDeleteSeconds && (
        <Icon
          name="timer-outline"
          size={14}
          accessibilityLabel={fill(text.vanish.expiringBadge, { value })}
        />
      )}
      {guarded && <Icon name="shield-checkmark" size={14} accessibilityLabel={text.vanish.protectedBadge} />}
    </>
  )
}

/** Who is writing or recording; what else the line would say while nobody is. */
function Typing({ body, children }: { body: ChatBody; children: ReactNode }) {
  const { text, fill } = useI18n()
  const typing = body.use(now => now.session.typing)
  // Only the typing line has the status role. The usual line returns as it was passed in, so a
  // change of presence isn't announced from here.
  if (!typing.length) return children
  const { chat } = text
  // Each pair holds the sentence for one name, then the one for several.
  const says = {
    voice: [chat.typingVoice, chat.typingVoiceMany],
    video: [chat.typingVideo, chat.typingVideoMany],
    text: [chat.typing, chat.typingMany],
  } as const
  // When Ann and Bob write and Cem records a voice message, Cem's sentence comes first, then the
  // plural one with "Ann, Bob". A kind with nobody gives an empty array, which flatMap drops, so
  // the separator stands only between real sentences.
  const sentences = (['voice', 'video', 'text'] as const).flatMap(kind => {
    const names = typing.filter(one => one.kind === kind).map(({ name }) => name)
    return names.length ? fill(says[kind][names.length > 1 ? 1 : 0], { names: names.join(', ') }) : []
  })
  return (
    <Txt variant="caption" tone="accent" numberOfLines={1} role="status">
      {sentences.join(' · ')}
    </Txt>
  )
}
