import { useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { Glass } from '@/ui/backdrop/Glass'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { AppModal } from '@/ui/kit/AppModal'
import { Avatar } from '@/ui/kit/Avatar'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { SearchField } from '@/ui/kit/SearchField'
import { SheetBackdrop, SheetCancel, SheetColumn } from '@/ui/kit/sheet'
import { TabStop } from '@/ui/kit/TabStop'
import { TextInput } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import { quoteLine } from '@/ui/message/quotes'
import css from './ForwardPicker.module.css'

/** What is forwarded when it is no message of an open chat. */
export type ForwardSubject = {
  author: string
  sample: string
  /** Only a link will be sent: it has no author to hide. */
  linkOnly: boolean
}

/** An earlier try, and why it failed. */
export type Begun = { chosen: readonly string[]; hideAuthor: boolean; comment: string; problem: string }

type Props = {
  /** Open while there is one of the two. */
  message: MessageView | null
  subject?: ForwardSubject | null
  begun?: Begun
  /** Another number: what was chosen for the last one doesn't count. */
  turn?: number
  onClose: () => void
  onPick: (targets: readonly ConversationRow[], hideAuthor: boolean, comment: string) => void
}

const SEARCH_FROM = 9
const LONGEST_COMMENT = 4000

/** The chats that something is forwarded to. */
export function ForwardPicker({ message, subject = null, turn, onClose, ...rest }: Props) {
  const { text } = useI18n()
  const { photos } = useFormat()
  const isOpen = message !== null || subject !== null
  const shown = subject ?? {
    author: message?.forwardedName ?? message?.senderName ?? '',
    sample: message ? quoteLine(message, text, photos) : '',
    linkOnly: false,
  }
  return (
    <AppModal
      visible={isOpen}
      transparent
      animationType="fade"
      accessibilityLabel={text.chat.forwardTitle}
      onRequestClose={onClose}
    >
      <SheetBackdrop onPress={onClose} />
      <SheetColumn>
        <Choice key={turn} {...rest} subject={shown} />
        <SheetCancel onPress={onClose} />
      </SheetColumn>
    </AppModal>
  )
}

function useCandidates() {
  const titleOf = useChatTitle()
  const { items } = useConversations()
  const open = items.filter(({ canPost }) => canPost !== false)
  const saved = open.filter(isSavedChat)
  return [...saved, ...open.filter(chat => !saved.includes(chat))].map(chat => ({
    chat,
    label: titleOf(chat),
  }))
}

type ChoiceProps = Pick<Props, 'begun' | 'onPick'> & { subject: ForwardSubject }

function Choice({ subject, begun, onPick }: ChoiceProps) {
  const { text, fill } = useI18n()
  const { chat, common } = text
  const candidates = useCandidates()
  const [chosen, choose] = useState<readonly string[]>(begun?.chosen ?? [])
  const [hidden, hide] = useState(begun?.hideAuthor ?? false)
  const [comment, setComment] = useState(begun?.comment ?? '')
  const [query, setQuery] = useState('')
  const words = searchForm(query.trim())
  const found = words ? candidates.filter(({ label }) => hasWords(label, words)) : candidates
  const targets = chosen.flatMap(id => candidates.find(({ chat }) => chat.id === id)?.chat ?? [])

  function toggle(id: string) {
    haptics.select()
    choose(chosen.includes(id) ? chosen.filter(each => each !== id) : [...chosen, id])
  }
  function send() {
    if (!targets.length) return
    haptics.tap()
    onPick(targets, hidden && !subject.linkOnly, comment.trim())
  }
  return (
    <Glass strong className={css.sheet} contentClassName={css.card}>
      <Txt variant="title">{chat.forwardTitle}</Txt>
      {begun && (
        <Txt variant="callout" tone="danger" role="alert">
          {chat.forwardFailed}. {begun.problem}
        </Txt>
      )}
      <Preview subject={subject} hidden={hidden} />
      {!subject.linkOnly && <AuthorSwitch hidden={hidden} onHide={hide} />}
      {candidates.length >= SEARCH_FROM && (
        <SearchField flat value={query} onChangeText={setQuery} placeholder={common.search} />
      )}
      {candidates.length ? (
        <TabStop className={css.grid}>
          {found.map(({ chat, label }) => (
            <Target
              key={chat.id}
              chat={chat}
              label={label}
              chosen={chosen.includes(chat.id)}
              onPress={() => toggle(chat.id)}
            />
          ))}
          {!found.length && <Txt tone="muted">{chat.forwardNothingFound}</Txt>}
        </TabStop>
      ) : (
        <Txt tone="muted">{chat.forwardEmpty}</Txt>
      )}
      {targets.length > 0 && (
        <div className={css.foot}>
          <TextInput
            className={css.comment}
            multiline
            value={comment}
            maxLength={LONGEST_COMMENT}
            placeholder={chat.forwardComment}
            accessibilityLabel={chat.forwardComment}
            onChangeText={setComment}
          />
          <Pressable
            className={css.send}
            accessibilityLabel={fill(chat.forwardSendCount, { count: targets.length })}
            onPress={send}
          >
            <Icon name="paper-plane" size={18} />
            {targets.length}
          </Pressable>
        </div>
      )}
    </Glass>
  )
}

function Preview({ subject, hidden }: { subject: ForwardSubject; hidden: boolean }) {
  const { text, fill } = useI18n()
  const { chat } = text
  const { author, sample, linkOnly } = subject
  const from = author && !hidden ? fill(chat.forwardedFrom, { name: author }) : ''
  const above = linkOnly ? `${chat.forwardPostLink} · ${author}` : from
  return (
    <div className={`${css.preview} ${hidden && !linkOnly ? css.faint : ''}`}>
      {above && (
        <Txt variant="caption" tone="accent" numberOfLines={1}>
          {above}
        </Txt>
      )}
      <Txt variant="callout" numberOfLines={2}>
        {sample}
      </Txt>
    </div>
  )
}

function AuthorSwitch({ hidden, onHide }: { hidden: boolean; onHide: (hidden: boolean) => void }) {
  const { chat } = useI18n().text
  const ways: [boolean, IconName, string][] = [
    [false, 'person-outline', chat.forwardWithAuthor],
    [true, 'eye-off-outline', chat.forwardNoAuthor],
  ]
  return (
    <TabStop role="radiogroup" className={css.ways}>
      {ways.map(([way, icon, label]) => (
        <Pressable
          key={label}
          className={`${css.way} ${way === hidden ? css.taken : ''}`}
          accessibilityRole="radio"
          aria-checked={way === hidden}
          onPress={() => {
            if (way === hidden) return
            haptics.select()
            onHide(way)
          }}
        >
          <Icon name={icon} size={18} />
          {label}
        </Pressable>
      ))}
    </TabStop>
  )
}

type TargetProps = { chat: ConversationRow; label: string; chosen: boolean; onPress: () => void }

const Target = ({ chat, label, chosen, onPress }: TargetProps) => (
  <Pressable
    className={`${css.target} ${chosen ? css.chosen : ''}`}
    accessibilityRole="checkbox"
    accessibilityLabel={label}
    aria-checked={chosen}
    onPress={onPress}
  >
    <span className={css.ring}>
      <Avatar
        size={54}
        label={chat.initials}
        color={chat.avatarColor}
        url={chat.avatarUrl}
        group={chat.kind === 'group'}
        channel={chat.kind === 'channel'}
        saved={isSavedChat(chat)}
      />
      {chosen && <Icon className={css.check} name="checkmark-circle" size={20} />}
    </span>
    <Txt className={css.name} variant="caption" numberOfLines={2}>
      {label}
    </Txt>
  </Pressable>
)
