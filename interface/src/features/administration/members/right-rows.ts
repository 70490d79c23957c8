/*
 * Gives each admin right the icon, colour and optional hint with which the rights editor draws its
 * row.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import type { AdminRight } from '@/lib/messenger/records/conversation'
import type { IconName } from '@/ui/kit/glyphs'
import { TILE_COLOR } from '@/ui/kit/list-metrics'

/**
 * The hint is a key into the dictionary and not the text itself, so the editor looks it up in the
 * current language. A right without one gets no subtitle.
 */
type RightRow = { icon: IconName; tint: string; hint?: keyof UiDictionary['rights'] }

/** What each right looks like; its name is the text of the same key. */
export const RIGHT_ROWS: Record<AdminRight, RightRow> = {
  post: { icon: 'megaphone', tint: TILE_COLOR.blue, hint: 'postHint' },
  edit: { icon: 'pencil', tint: TILE_COLOR.orange },
  delete: { icon: 'trash', tint: TILE_COLOR.red },
  invite: { icon: 'person-add', tint: TILE_COLOR.green, hint: 'inviteHint' },
  members: { icon: 'people', tint: TILE_COLOR.teal, hint: 'membersHint' },
  info: { icon: 'information-circle', tint: TILE_COLOR.indigo, hint: 'infoHint' },
  pin: { icon: 'pin', tint: TILE_COLOR.yellow, hint: 'pinHint' },
  admins: { icon: 'shield-checkmark', tint: TILE_COLOR.purple },
}
