/*
 * Turns conversation rows into the small payload that a home screen widget shows. widgetPayload
 * filters, sorts and cuts the rows, then widgetChats maps each one, replacing values that the
 * widget could not show.
 */
import { avatarKey, cachedPhoto } from '@/lib/media/photos'
import { isSavedChat, isUntouchedDm, savedChatTitle, type TitleWords } from '@/lib/messenger/chat-title'
import type { ConversationRow } from '@/lib/messenger/records/conversation'

// What a widget on a phone's home screen may show of the chats.

type WidgetChat = {
  id: string
  title: string
  initials: string
  color: string
  unread: number
  /** Only where the device has the picture. */
  avatarFile?: string
}
export type WidgetPayload = { total: number; totalLabel: string; title: string; chats: WidgetChat[] }

const CHATS = 4
const TITLE = 'Velmo'
const FALLBACK_COLOR = '#2B4EFF'

/**
 * Drops fractions and gives 0 for negative numbers and NaN: 2.7 becomes 2, -1 becomes 0.
 */
const countOf = (value: number) => Math.max(0, Math.trunc(value) || 0)

/**
 * Gives six uppercase digits by doubling short ones, '#1b6' to '#11BB66'; any other notation, such
 * as 'red', gets the fallback.
 */
function colorOf(color: string): string {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color)?.[1]?.toUpperCase()
  if (!digits) return FALLBACK_COLOR
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`
}

/**
 * Spreading splits by code point, so an emoji made of a surrogate pair is not cut in half.
 */
const firstOf = (text: string, count: number) => [...text.trim()].slice(0, count).join('')

export const widgetChats = (rows: readonly ConversationRow[], words: TitleWords): WidgetChat[] =>
  rows.map(row => {
    const title = savedChatTitle(row, words)
    const avatarFile = cachedPhoto(avatarKey(row.avatarUrl))
    return {
      id: row.id,
      title,
      initials: firstOf(row.initials, 2) || firstOf(title, 1).toUpperCase() || '?',
      color: colorOf(row.avatarColor),
      unread: countOf(row.unread),
      ...(avatarFile && { avatarFile }),
    }
  })

/**
 * An unreadable date counts as 0 and sorts last; NaN would make the comparison meaningless.
 */
const timeOf = ({ updatedAt }: ConversationRow) => new Date(updatedAt).getTime() || 0

type Input = { items: readonly ConversationRow[]; total: number; totalLabel: string; words: TitleWords }

/** While the app has a lock, the home screen names nobody. */
export function widgetPayload({ items, total, totalLabel, words }: Input, hasLock: boolean): WidgetPayload {
  // Filtering comes before the cut, so hidden chats take no places. It also makes a new array, so
  // sorting leaves the caller's items in order.
  const shown = items
    .filter(row => row.kind !== 'channel' && !isSavedChat(row) && !isUntouchedDm(row))
    .sort((a, b) => timeOf(b) - timeOf(a))
    .slice(0, CHATS)
  return { total: countOf(total), totalLabel, title: TITLE, chats: hasLock ? [] : widgetChats(shown, words) }
}
