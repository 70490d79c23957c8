/*
 * Builds the entries of two menus, the one in a chat's header and the one of a single forum topic.
 * For the header, each candidate is written as a condition followed by its entry, and one filter
 * drops those whose condition fails or whose handler is missing. Entries that the caller supplies
 * for the topic go in between two filtered groups and pass unfiltered. The order in the array is
 * the order of the result.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import type { Topic } from '@/lib/messenger/areas/topics'
import { mayImport } from '@/lib/messenger/rights'
import type { PopoverItem } from '@/ui/kit/popover-item'
import type { ChatMenuInput } from './menu-inputs'

/**
 * A candidate whose handler may still be missing; `given` turns it into a full entry or drops it.
 */
type Item = Omit<PopoverItem, 'onPress'> & { onPress?: () => void }

const given = (items: readonly (Item | false | '' | null | undefined)[]): PopoverItem[] =>
  items.flatMap(item => {
    // A failed condition arrives as whatever falsy value stopped it, such as a null `peerId` or an
    // undefined `myRole`, hence the wide parameter type.
    if (!item) return []
    const { onPress } = item
    // Putting the checked `onPress` back in gives the entry a handler that is certain for the type
    // checker too; an empty array makes `flatMap` add nothing.
    return onPress ? { ...item, onPress } : []
  })

/** The menu of a chat's header. A command is there only when its handler is. */
export function chatMenuItems(input: ChatMenuInput, text: UiDictionary): PopoverItem[] {
  const { kind, peerId, canPost, myRole, privacy, translate, on } = input
  const { topics, vanish, chat, postQueue, rename, note, chatImport, channels, about } = text
  // In a direct chat known privacy settings are enough; elsewhere `mayInfo` is needed as well. The
  // null check has to stay in this constant: `privacy.protected` below is read on the strength of
  // it.
  const arranges = privacy !== null && (kind === 'dm' || input.mayInfo)
  const isChannel = kind === 'channel'
  // Compared with false on purpose: an undefined `canPost` means that nobody has said yet, and
  // then neither `suggest` nor `post-queue` appears.
  const suggests = isChannel && canPost === false && input.suggestionsOn && myRole
  // Without a role there is nothing to leave, and an owner isn't offered it. A group's member gets
  // the entry, while a direct chat doesn't, whatever the role.
  const mayLeave = myRole && myRole !== 'owner' && (isChannel || kind === 'group')
  return [
    ...given([
      input.canCreateTopic && {
        key: 'topic-create',
        icon: 'add-circle-outline',
        label: topics.create,
        onPress: on.createTopic,
      },
    ]),
    ...input.topicItems,
    ...given([
      arranges && {
        key: 'auto-delete',
        icon: 'timer-outline',
        label: vanish.autoDelete,
        detail: input.autoDeleteValue,
        onPress: on.autoDelete,
      },
      arranges && {
        key: 'protect',
        icon: 'shield-checkmark-outline',
        label: vanish.protect,
        checked: privacy.protected,
        onPress: on.protection,
      },
      translate.can && {
        key: 'translate',
        icon: 'language-outline',
        label: chat.translateChat,
        checked: translate.on,
        onPress: on.translate,
      },
      isChannel &&
        canPost && {
          key: 'post-queue',
          icon: 'calendar-outline',
          label: postQueue.queueTitle,
          onPress: on.postQueue,
        },
      suggests && { key: 'suggest', icon: 'create-outline', label: postQueue.suggest, onPress: on.suggest },
      peerId && { key: 'rename', icon: 'person-outline', label: rename.title, onPress: on.rename },
      peerId && {
        key: 'note',
        icon: 'document-text-outline',
        label: input.hasNote ? note.title : note.add,
        onPress: on.note,
      },
      (kind === 'dm' || kind === 'group') &&
        canPost !== false &&
        mayImport({ kind, myRole }) && {
          key: 'import',
          icon: 'download-outline',
          label: chatImport.menu,
          onPress: on.importHistory,
        },
      !input.saved &&
        !input.ownBot && {
          key: 'report',
          icon: 'flag-outline',
          label: chat.report,
          danger: true,
          onPress: on.report,
        },
      peerId &&
        !input.ownBot && {
          key: 'block',
          icon: 'hand-left-outline',
          label: chat.block,
          danger: true,
          onPress: on.block,
        },
      mayLeave && {
        key: 'leave',
        icon: 'exit-outline',
        label: isChannel ? channels.unsubscribe : about.leaveGroup,
        danger: true,
        onPress: on.leave,
      },
    ]),
  ]
}

/**
 * All three are required, so the topic's menu needs no filter. Closing and reopening share one
 * handler and one key; `closed` changes just the icon and the label.
 */
type OnTopic = { rename: () => void; toggleClosed: () => void; remove: () => void }

/** The menu of one topic of a forum. */
export const topicMenuItems = (
  { closed }: Pick<Topic, 'closed'>,
  on: OnTopic,
  { topics }: UiDictionary,
): PopoverItem[] => [
  { key: 'topic-rename', icon: 'pencil-outline', label: topics.rename, onPress: on.rename },
  {
    key: 'topic-closed',
    icon: closed ? 'lock-open-outline' : 'lock-closed-outline',
    label: closed ? topics.reopen : topics.close,
    onPress: on.toggleClosed,
  },
  { key: 'topic-remove', icon: 'trash-outline', label: topics.remove, danger: true, onPress: on.remove },
]
