/*
 * Shows an active secret chat: the messages, the composer below them, a menu for a chosen message
 * and an opened photo over it all. The messages come from a store that is opened with the view and
 * closed with it. The chosen message, the answered one and the opened photo are kept as state but
 * pass through whileThere at each render, so each vanishes as soon as its message leaves the list.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { copyText } from '@/lib/clipboard'
import { useStore } from '@/lib/store'
import { MessageList, type MessageListHandle } from '@/ui/chat/MessageList'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { Loading } from '@/ui/kit/states'
import type { SecretMessage } from '../engine/records'
import { deleteSecretMessages, openMessages } from '../secret'
import { useSecretTexts } from '../texts'
import { SecretBubble } from './SecretBubble'
import { SecretComposer } from './SecretComposer'
import css from './SecretConversation.module.css'
import { SecretIntro } from './SecretIntro'
import { SecretPhotoFull } from './SecretPhotoFull'

/**
 * It has no `chat` field, and draw tells it from a message by that.
 */
const INTRO = { id: 'intro' } as const
type Row = SecretMessage | typeof INTRO

const keyOf = ({ id }: Row) => id

/** The messages of a chat as long as the view stands. */
function useSecretMessages(chat: string) {
  // Opened once for the life of the component: a new `chat` prop alone doesn't open other
  // messages, so another chat needs a new mount. `close` is handed over detached below and must
  // work without `this`.
  const [opened] = useState(() => openMessages(chat))
  useEffect(() => opened.close, [opened])
  return opened.list
}

type OpenPhoto = { id: string; address: string }

/** An active chat: its messages and where one writes. */
export function SecretConversation({ chat }: { chat: string }) {
  const texts = useSecretTexts()
  const messages = useSecretMessages(chat)
  const list = useStore(messages)
  const [reply, setReply] = useState<SecretMessage | null>(null)
  const [wanted, choose] = useState<SecretMessage | null>(null)
  const [opened, openPhoto] = useState<OpenPhoto | null>(null)
  // The store has the newest message last, the rows have it first: a, b, c become c, b, a, intro.
  // toReversed makes a copy, so the store's own list keeps its order.
  const rows = useMemo((): Row[] => [...(list ?? []).toReversed(), INTRO], [list])
  const newest = list?.at(-1)
  const scroller = useRef<MessageListHandle>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each message
  useEffect(() => {
    // The effect goes by the newest id, so a change of status doesn't scroll, and nor does a
    // message from the other side.
    if (newest?.mine) scroller.current?.toNewest(true)
  }, [newest?.id])
  /** Nothing that either of them has deleted stays in sight. */
  const whileThere = <Named extends { id: string }>(one: Named | null) =>
    one && list?.some(({ id }) => id === one.id) ? one : null
  const chosen = whileThere(wanted)

  const draw = useCallback(
    (row: Row) =>
      'chat' in row ? (
        <SecretBubble message={row} messages={messages} onMenu={choose} onOpenPhoto={openPhoto} />
      ) : (
        <div className={css.intro}>
          <SecretIntro />
        </div>
      ),
    [messages],
  )

  const actions: SheetAction[] = []
  if (chosen) {
    const { id, text } = chosen
    actions.push({ key: 'reply', icon: 'arrow-undo', label: texts.reply, onPress: () => setReply(chosen) })
    if (text)
      actions.push({ key: 'copy', icon: 'copy', label: texts.copy, onPress: () => void copyText(text) })
    const remove = () => void deleteSecretMessages(chat, [id]).catch(() => {})
    actions.push({ key: 'delete', icon: 'trash', label: texts.deleteBoth, danger: true, onPress: remove })
  }

  return (
    <div className={css.conversation}>
      <div className={css.messages}>
        {list ? (
          <MessageList ref={scroller} rows={rows} keyOf={keyOf}>
            {draw}
          </MessageList>
        ) : (
          <Loading />
        )}
      </div>
      <SecretComposer chat={chat} reply={whileThere(reply)} onReply={setReply} />
      <ActionSheet visible={chosen !== null} actions={actions} onClose={() => choose(null)} />
      <SecretPhotoFull address={whileThere(opened)?.address ?? null} onClose={() => openPhoto(null)} />
    </div>
  )
}
