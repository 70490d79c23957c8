import { useMemo, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useComposerInsets } from '@/lib/layout'
import type { Topic } from '@/lib/messenger/areas/topics'
import { canDo } from '@/lib/messenger/not-ready'
import { may, mayCreateTopic } from '@/lib/messenger/rights'
import { useStore } from '@/lib/store'
import { useTopics } from '@/providers/messenger/topics'
import { useBody } from '@/ui/chat/chat-body'
import measures from '@/ui/chat/metrics.module.css'
import type { ChatPart } from '@/ui/chat/parts'
import { Icon } from '@/ui/kit/Icon'
import { type PopoverPlace, usePopoverMenu } from '@/ui/kit/PopoverMenu'
import { Txt } from '@/ui/kit/Txt'
import css from './ClosedBar.module.css'
import { TopicList } from './TopicList'
import { TopicSheet } from './TopicSheet'
import { createTopic, sheetOf, topicItems } from './topic-ways'

function List() {
  const body = useBody()
  const { text } = useI18n()
  const { topics, loading, error, reload } = useTopics(body.id, true)
  const canCreate = body.use(now => mayCreateTopic(now.conversation))
  const { barPad } = useComposerInsets(body.embedded)
  const menu = usePopoverMenu(text.chat.more)
  const openMenu = useRef(menu.open)
  openMenu.current = menu.open
  // Always the same, so that a change draws one row.
  const on = useMemo(
    () => ({
      onOpen: ({ id }: Topic) => body.move({ topic: id ?? 'general' }),
      onManage: (topic: Topic, place: PopoverPlace) => openMenu.current(topicItems(body, topic), place),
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
  const body = useBody()
  const { topics: words } = useI18n().text
  const sheet = sheetOf(body)
  const { open, topicId } = useStore(sheet)
  const { topics, create, rename } = useTopics(body.id, open && topicId !== null)
  const mayInfo = body.use(now => may(now.conversation, 'info'))

  const close = () => sheet.set({ open: false, topicId })
  async function make(title: string, adminsOnly: boolean) {
    const id = await create(title, adminsOnly)
    // First, so that the topic gets the focus.
    close()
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

/** In place of the composer, in a topic where only admins write. */
function ClosedBar() {
  const body = useBody()
  const { topics } = useI18n().text
  const { barPad, composerEdge } = useComposerInsets(body.embedded)
  return (
    <div className={measures.composer} style={{ paddingInline: composerEdge, paddingBottom: barPad }}>
      <div className={css.bar}>
        <Icon name="lock-closed-outline" size={16} />
        <Txt variant="callout" tone="muted">
          {topics.closedBar}
        </Txt>
      </div>
    </div>
  )
}

export const part: ChatPart = {
  chatRows: body => ({
    topicItems: topicItems(body, body.now().shownTopic),
    on: canDo(body.api(), 'createTopic') ? { createTopic: () => createTopic(body) } : {},
  }),
  Middle: { topics: { View: List } },
  Foot: {
    readOnly: {
      when: ({ shownTopic, canCompose }) => Boolean(shownTopic?.closed) && !canCompose,
      View: ClosedBar,
    },
  },
  Over: Sheet,
}
