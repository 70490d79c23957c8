/*
 * Draws the bar above the chat list: at the start the parent's children or a button that ends the
 * selection, in the middle a heading, at the end buttons for finding people and for creating a
 * group or channel. The heading doubles as a status line, where a connection state takes the place
 * of the title. Selection comes in from outside; the bar's only state of its own is whether the
 * sheet for creating is open.
 */
import { type ReactNode, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { getTabs } from '@/lib/tabs'
import { router } from '@/router/router'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import css from './ListBar.module.css'
import type { Selection } from './useSelection'

/** Where people are searched by their ID: a tab, if the person keeps it. */
export const findPeople = () => router.push(getTabs().includes('people') ? '/(tabs)/people' : '/contacts')

/**
 * `connecting` outranks `updating` when both are true.
 */
type Props = { connecting: boolean; updating: boolean; selection: Selection; children: ReactNode }

/** The list's name and how up to date it is; while chats are selected, how many. `children` stand at the start. */
export function ListBar({ connecting, updating, selection, children }: Props) {
  const { text, fill } = useStartI18n()
  const { chats, chatSelect, channels } = text
  const [creating, setCreating] = useState(false)
  // Connecting is shown even during a selection, and then hides the count. Updating gives way to
  // it: with three chats selected and an update running, this is null and the heading shows the
  // count of 3.
  const state = connecting ? chats.connecting : updating && !selection.on ? chats.updating : null
  // `ids` may be null, which counts as 0. The title is worked out even when `state` covers it, so
  // it is there as soon as `state` turns null.
  const title = selection.on ? fill(chatSelect.chosen, { count: selection.ids?.size ?? 0 }) : chats.title
  return (
    <header className={css.bar}>
      <div className={css.start}>
        {selection.on ? (
          <Pressable className={css.done} hitSlop={8} onPress={selection.end}>
            {chatSelect.done}
          </Pressable>
        ) : (
          children
        )}
      </div>
      <div className={css.state} role="status">
        {state && <Spinner size={16} />}
        <Txt variant="headline" role="heading" aria-level={1} numberOfLines={1}>
          {state ?? title}
        </Txt>
      </div>
      <div className={css.end}>
        <IconButton
          icon="person-add-outline"
          tone="plain"
          size={40}
          accessibilityLabel={chats.findPerson}
          onPress={findPeople}
        />
        <IconButton
          icon="create-outline"
          tone="plain"
          size={40}
          accessibilityLabel={chats.newGroup}
          onPress={() => setCreating(true)}
        />
      </div>
      <ActionSheet
        visible={creating}
        title={channels.chooseTitle}
        copy={channels.chooseCopy}
        actions={[
          {
            key: 'group',
            label: channels.groupAction,
            icon: 'people-outline',
            // Goes to a screen of its own; this handler leaves `creating` as it is, which only
            // `onClose` sets back.
            onPress: () => router.push('/new-group'),
          },
          {
            key: 'channel',
            label: channels.newAction,
            icon: 'megaphone-outline',
            onPress: () => router.push('/new-channel'),
          },
        ]}
        onClose={() => setCreating(false)}
      />
    </header>
  )
}
