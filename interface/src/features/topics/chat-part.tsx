/*
 * Plugs topics into a chat: the list in the middle, a sheet and its watchers over the chat, and
 * entries for the chat's menu. The list and the sheet don't call each other. Both go through the
 * chat's body and a store kept per chat: the menu's actions and the create button set that store,
 * and the sheet opens from it.
 */
import { useEffect, useMemo, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useComposerInsets } from '@/lib/layout'
import type { Topic } from '@/lib/messenger/areas/topics'
import { canDo } from '@/lib/messenger/not-ready'
import { may, mayCreateTopic } from '@/lib/messenger/rights'
import { useStore } from '@/lib/store'
import { useMessenger } from '@/providers/messenger/context'
import { useTopics } from '@/providers/messenger/topics'
import { useBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'
import { type PopoverPlace, usePopoverMenu } from '@/ui/kit/PopoverMenu'
import { useKeptInPlace } from './kept'
import { TopicList } from './TopicList'
import { TopicSheet } from './TopicSheet'
import { createTopic, sheetOf, topicItems } from './topic-ways'

function List() {
  const body = useBody()
  const { text } = useI18n()
  const { topics, loading, error, reload } = useTopics(body.id, true)
  const canCreate = body.use(now => mayCreateTopic(now.conversation))
  const { barPad } = useComposerInsets(body.embedded)
  // The menu remembers an id and looks the topic up again, so its items follow a topic that
  // changes while the menu is open. If the topic is gone, there are no items.
  const menu = usePopoverMenu(text.chat.more, (topicId: string | null) =>
    topicItems(
      body,
      topics.find(({ id }) => id === topicId),
    ),
  )
  const openMenu = useRef(menu.open)
  // Renewed on each render, so that the memoized onManage below calls the latest open without
  // changing itself.
  openMenu.current = menu.open
  // Always the same, so that a change draws one row.
  const on = useMemo(
    () => ({
      onOpen: ({ id }: Topic) => body.move({ topic: id ?? 'general' }),
      onManage: (topic: Topic, place: PopoverPlace) => openMenu.current(place, topic.id),
    }),
    [body],
  )
  return (
    <>
      <TopicList
        topics={topics}
        loading={loading}
        error={error}
        canCreate={canCreate}
        {...on}
        onCreate={() => createTopic(body)}
        onRefresh={reload}
        bottomSpace={barPad}
      />
      {menu.element}
    </>
  )
}

function Sheet() {
  useFirstTopic()
  const body = useBody()
  useKeptInPlace(body)
  const { topics: words } = useI18n().text
  const sheet = sheetOf(body)
  const { open, topicId } = useStore(sheet)
  // Creating needs no list, so topics are asked for only while a rename is open, for the current
  // name.
  const { topics, create, rename } = useTopics(body.id, open && topicId !== null)
  const mayInfo = body.use(now => may(now.conversation, 'info'))

  // Keeps topicId: with null here, a rename sheet would turn into the create form while it closes.
  const close = () => sheet.set({ open: false, topicId })
  async function make(title: string, adminsOnly: boolean) {
    // If this throws, nothing below runs: the sheet isn't closed here and the chat doesn't move.
    const id = await create(title, adminsOnly)
    // First, so that the topic gets the focus.
    close()
    // Read after the wait, as the conversation may have changed meanwhile. A failed refresh is
    // swallowed, and the move to the new topic still happens.
    const { conversation, session } = body.now()
    // The first topic turns topics on.
    if (!conversation?.topicsOn) await session.refreshConversation().catch(() => {})
    body.move({ topic: id })
  }
  const form = topicId
    ? {
        title: words.renameTitle,
        action: words.renameAction,
        initial: topics.find(({ id }) => id === topicId)?.title ?? '',
        onSave: (title: string) => rename(topicId, title),
      }
    : { title: words.createTitle, action: words.createAction, offerAdminsOnly: mayInfo, onSave: make }
  return <TopicSheet {...form} visible={open} onClose={close} />
}

/** The first topic divides a group, also for those who have it open. */
function useFirstTopic() {
  const body = useBody()
  const api = useMessenger()
  const isWhole = body.use(({ conversation }) => conversation?.kind === 'group' && !conversation.topicsOn)
  useEffect(() => {
    const read = () =>
      void body
        .now()
        .session.refreshConversation()
        .catch(() => {})
    // Watches only while the group has no topics. Once a refresh shows topicsOn, isWhole turns
    // false and the effect's cleanup ends the watch.
    return isWhole ? api.watchTopics(body.id, read) : undefined
  }, [body, api, isWhole])
}

export const part = chatPart({
  chatRows: body => ({
    topicItems: topicItems(body, body.now().shownTopic),
    on: canDo(body.api(), 'createTopic') ? { createTopic: () => createTopic(body) } : {},
  }),
  Middle: { topics: { View: List } },
  Over: Sheet,
})
