/*
 * Splits the emoji map, one space-separated string for each group, into lists in the map's order.
 */
import emoji from 'virtual:emoji'
import type { UiDictionary } from '@/i18n/dictionary'

type GroupId = keyof UiDictionary['reactionPicker']['groups']

export type EmojiGroup = { id: GroupId; emoji: readonly string[] }

export const EMOJI_GROUPS: readonly EmojiGroup[] = Object.entries(emoji).map(([id, all]) => ({
  id: id as GroupId,
  emoji: all.split(' '),
}))
