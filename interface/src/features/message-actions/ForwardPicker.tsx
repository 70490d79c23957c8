/*
 * Shows the sheet where chats are picked to forward something to. `ForwardPicker` turns either a
 * message or a ready subject into one `ForwardSubject` and looks after closing; `Choice` holds the
 * chosen ids, the search, the hidden author and the comment until `send` hands them to `onPick`.
 * Whether there is a comment travels back up through `onWritten`, because it changes how the sheet
 * closes. A new `turn` is a new key for `Choice`, so its state starts again from `begun`.
 */
import { memo, useEffect, useMemo, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { inChunks } from '@/lib/chunks'
import { haptics } from '@/lib/haptics'
import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { Glass } from '@/ui/backdrop/Glass'
import { ChatAvatar } from '@/ui/chat/ChatAvatar'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { CardSheet } from '@/ui/kit/CardSheet'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { LongList } from '@/ui/kit/LongList'
import { Pressable } from '@/ui/kit/Pressable'
import { SearchField } from '@/ui/kit/SearchField'
import { SheetCancel } from '@/ui/kit/sheet'
import { TabStop } from '@/ui/kit/TabStop'
import { TextInput } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import { useFirstOrder } from '@/ui/kit/useFirstOrder'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { quoteLine } from '@/ui/message/quotes'
import css from './ForwardPicker.module.css'

/** What is forwarded when it is no message of an open chat. */
export type ForwardSubject = {
  /**
   * May be empty; the preview then leaves out the line above the sample.
   */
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
  /**
   * `targets` holds at least one chat, in the order they were chosen. The comment comes trimmed
   * and may be empty.
   */
  onPick: (targets: readonly ConversationRow[], hideAuthor: boolean, comment: string) => void
}

/**
 * With 8 chats there is no search field, with 9 there is. The count is that of all candidates, so
 * the field doesn't vanish while a search narrows the list.
 */
const SEARCH_FROM = 9
const IN_A_ROW = 4
const FIRST_ROWS = 4
const LONGEST_COMMENT = 4000

/** The chats that something is forwarded to. */
export function ForwardPicker({ message, subject = null, turn, onClose, ...rest }: Props) {
  const { text } = useI18n()
  const { photos } = useFormat()
  // The sheet has no open state of its own: it closes when its owner clears both the message and
  // the subject.
  const isOpen = message !== null || subject !== null
  const [written, noteWritten] = useState(false)
  const leave = useUnsaved(isOpen && written)
  // The sheet and its cancel button both close through here, so neither gets past `leave` with a
  // written comment.
  const close = () => leave(onClose)
  // A subject wins over a message. For a message that was itself forwarded, the name it was
  // forwarded under goes before that of its sender.
  const shown = subject ?? {
    author: message?.forwardedName ?? message?.senderName ?? '',
    sample: message ? quoteLine(message, text, photos) : '',
    linkOnly: false,
  }
  return (
    <CardSheet
      visible={isOpen}
      label={text.chat.forwardTitle}
      lock={written ? 'keep' : 'close'}
      onClose={close}
    >
      <Choice key={turn} {...rest} subject={shown} onWritten={noteWritten} />
      <SheetCancel onPress={close} />
    </CardSheet>
  )
}

type Candidate = { chat: ConversationRow; label: string }

function useCandidates(): readonly Candidate[] {
  const titleOf = useChatTitle()
  const { items } = useConversations()
  const targets = useMemo(() => {
    // An unknown right to post counts as allowed; only an explicit `false` drops the chat.
    const open = items.filter(({ canPost }) => canPost !== false)
    // The saved chat moves to the front, and the others keep their order among themselves.
    return [...open.filter(isSavedChat), ...open.filter(chat => !isSavedChat(chat))]
  }, [items])
  const rows = useFirstOrder(targets)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the titles are those of the same language
  return useMemo(() => rows.map(chat => ({ chat, label: titleOf(chat) })), [rows])
}

type ChoiceProps = Pick<Props, 'begun' | 'onPick'> & {
  subject: ForwardSubject
  /** Whether there is a comment. */
  onWritten: (written: boolean) => void
}

function Choice({ subject, begun, onPick, onWritten }: ChoiceProps) {
  const { text, fill } = useI18n()
  const { chat, common } = text
  const candidates = useCandidates()
  // `begun` gives only the first values of these three states. A later `begun` has no effect until
  // the key changes and this component mounts anew.
  const [chosen, choose] = useState<readonly string[]>(begun?.chosen ?? [])
  const [hidden, hide] = useState(begun?.hideAuthor ?? false)
  const [comment, setComment] = useState(begun?.comment ?? '')
  // Spaces alone are no comment, which agrees with the trimming in `send`.
  const written = comment.trim() !== ''
  useEffect(() => {
    onWritten(written)
    // `ForwardPicker` outlives this component. Without the reset it would go on guarding a comment
    // that is already gone.
    return () => onWritten(false)
  }, [written, onWritten])
  const [query, setQuery] = useState('')
  // An empty search form leaves the whole list in place.
  const words = searchForm(query.trim())
  const found = useMemo(
    () => (words ? candidates.filter(({ label }) => hasWords(label, words)) : candidates),
    [candidates, words],
  )
  // Looked up among all candidates, not the found ones, so a search doesn't drop what was chosen
  // before. An id whose chat is gone yields an empty list that `flatMap` swallows: of two chosen
  // ids with one gone, the button counts and sends 1.
  const targets = chosen.flatMap(id => candidates.find(({ chat }) => chat.id === id)?.chat ?? [])

  function send() {
    if (!targets.length) return
    haptics.tap()
    // `hidden` can be true from an earlier try even where the switch isn't drawn, so a link passes
    // `false` regardless.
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
        <Targets found={found} chosen={chosen} choose={choose} />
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
  // A link names its author whatever `hidden` says. For anything else an empty string takes the
  // line away.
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
  // The first member of each pair is the value `hidden` takes when that way is pressed.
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
            // Pressing the way already taken gives no tick and changes nothing.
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

type TargetsProps = {
  found: readonly Candidate[]
  chosen: readonly string[]
  /**
   * Takes a change, not a finished list, so quick presses build on each other. The state setter
   * passed in keeps its identity, and `memo` on `Targets` depends on that.
   */
  choose: (change: (chosen: readonly string[]) => readonly string[]) => void
}

/**
 * Needs a row with at least one chat. The first one names the whole row, so a search that shifts
 * the chats also changes the keys.
 */
const keyOf = ([first]: readonly Candidate[]) => first!.chat.id

/** Drawn again only when it shows something else: a key in the comment doesn't wait for it. */
const Targets = memo(function Targets({ found, chosen, choose }: TargetsProps) {
  const { chat } = useI18n().text
  // Ten found chats become rows of 4, 4 and 2. The list works on these rows, not on single chats.
  const rows = useMemo(() => inChunks(found, IN_A_ROW), [found])
  function toggle(id: string) {
    haptics.select()
    // A second press takes the id out; a new one goes to the end, which sets the order of the
    // targets.
    choose(now => (now.includes(id) ? now.filter(each => each !== id) : [...now, id]))
  }
  return (
    <TabStop className={css.targets}>
      <LongList data={rows} keyOf={keyOf} ssrCount={FIRST_ROWS}>
        {row => (
          <div key={keyOf(row)} className={css.four}>
            {row.map(({ chat, label }) => (
              <Target
                key={chat.id}
                chat={chat}
                label={label}
                chosen={chosen.includes(chat.id)}
                onPress={() => toggle(chat.id)}
              />
            ))}
          </div>
        )}
      </LongList>
      {!found.length && <Txt tone="muted">{chat.forwardNothingFound}</Txt>}
    </TabStop>
  )
})

type TargetProps = { chat: ConversationRow; label: string; chosen: boolean; onPress: () => void }

/**
 * Drawn as a checkbox, since several chats can be chosen at once, unlike the two ways of showing
 * the author.
 */
const Target = ({ chat, label, chosen, onPress }: TargetProps) => (
  <Pressable
    className={`${css.target} ${chosen ? css.chosen : ''}`}
    accessibilityRole="checkbox"
    accessibilityLabel={label}
    aria-checked={chosen}
    onPress={onPress}
  >
    <span className={css.ring}>
      <ChatAvatar chat={chat} size={54} />
      {chosen && <Icon className={css.check} name="checkmark-circle" size={20} />}
    </span>
    <Txt className={css.name} variant="caption" numberOfLines={2}>
      {label}
    </Txt>
  </Pressable>
)
