/*
 * Turns chat rows, a tab or folder and a query into the entries of the chat list. The rows that
 * `filterChats` picks go on to `buildListRows` as `filtered`, which lays out either the plain list
 * or, during a search, labelled sections. The unread counts put rows through the same folder test,
 * so numbers and lists agree. Nothing is kept between calls.
 */
import { messageForm } from '@/lib/text/message-form'
import { hasWords, searchForm } from '@/lib/text/search-form'
import type { ChannelCard } from './areas/channels'
import type { ChatRange } from './areas/folders'
import type { MessageHit } from './areas/messages'
import { savedChatTitle } from './chat-title'
import type { ConversationKind, ConversationRow } from './records/conversation'

type Rows = readonly ConversationRow[]

export type ShownTab = 'all' | 'chats' | 'channels'

/** The dictionary's sections that a list of chats takes its words from. */
type ListTexts = {
  chat: { saved: string; fallbackTitle: string; peerGone: string }
  chats: { sectionChats: string; sectionMessages: string }
  channels: { featured: string; section: string; groupsSection: string }
}

/**
 * Only these two fields, so that a message hit without a row of its own can be tested as well.
 */
type Place = Pick<ConversationRow, 'id' | 'kind'>

/**
 * One match is enough: the kind or the listed id. A folder with both lists empty holds nothing.
 */
export const inFolder = ({ id, kind }: Place, { kinds, conversationIds }: ChatRange) =>
  kinds.includes(kind) || conversationIds.includes(id)

const KINDS: readonly ConversationKind[] = ['dm', 'group', 'channel']

/**
 * Compares two yes-or-no answers: a 'group' in 'chats' gives false === false, so it belongs. An
 * undefined kind counts as a chat, not as a channel.
 */
const inTab = (kind: string | undefined, tab: ShownTab) =>
  tab === 'all' || (kind === 'channel') === (tab === 'channels')

/** Where the messages of a tab or folder are searched; undefined: everywhere. */
export function searchRange(tab: ShownTab, folder: ChatRange | null): ChatRange | undefined {
  if (folder) return folder
  // 'chats' becomes the kinds dm and group, 'channels' just channel. The empty id list adds no
  // single conversations.
  return tab === 'all' ? undefined : { kinds: KINDS.filter(kind => inTab(kind, tab)), conversationIds: [] }
}

/**
 * Filtering and layout both ask this whether a search is on, so they can't disagree about one
 * query.
 */
const cleanQuery = (query: string) => searchForm(query.trim())

type Filter = {
  items: Rows
  query: string
  shownTab: ShownTab
  text: ListTexts
  /** Only archived chats, instead of all others. A search finds both. */
  archive?: boolean
  /** In place of the tab. */
  folder?: ChatRange | null
}

export function filterChats({
  items,
  query,
  shownTab,
  text,
  archive = false,
  folder,
}: Filter): ConversationRow[] {
  const base = items.filter(row => (folder ? inFolder(row, folder) : inTab(row.kind, shownTab)))
  const words = cleanQuery(query)
  // The archive splits the list only here, without a query. Past this line `archived` is not
  // looked at.
  if (!words) return base.filter(({ archived }) => archived === archive)
  const said = messageForm(query).trim()
  const { saved, fallbackTitle: fallback, peerGone: gone } = text.chat
  return base.filter(row => {
    const title = savedChatTitle(row, { saved, fallback, gone })
    return (
      hasWords([title, row.title, row.peerKivId ?? ''].join(' '), words) ||
      messageForm(row.preview).includes(said)
    )
  })
}

/**
 * Zero for an empty list.
 */
const unreadOf = (rows: Rows) => rows.reduce((sum, { unread }) => sum + unread, 0)

export function archiveSummary(rows: Rows, folder?: ChatRange | null) {
  const archived = rows.filter(row => row.archived && (!folder || inFolder(row, folder)))
  return { count: archived.length, unread: unreadOf(archived) }
}

/**
 * Archived chats count nowhere. With 3 unread in a dm, 2 in a group and 4 in a channel: all 9,
 * channels 4, chats 9 - 4 = 5.
 */
export function countUnreadByTab(rows: Rows): Record<ShownTab, number> {
  const shown = rows.filter(({ archived }) => !archived)
  const all = unreadOf(shown)
  const channels = unreadOf(shown.filter(({ kind }) => kind === 'channel'))
  return { all, chats: all - channels, channels }
}

export const countUnreadInFolder = (rows: Rows, folder: ChatRange) =>
  unreadOf(rows.filter(row => !row.archived && inFolder(row, folder)))

/**
 * Keys must differ within one list: a chat uses its bare id, the other kinds a fixed word or a
 * prefix.
 */
export type ChatListEntry = { key: string } & (
  | { kind: 'chat'; chat: ConversationRow }
  | { kind: 'archiveBack' }
  | { kind: 'archive'; count: number; unread: number }
  | { kind: 'label'; label: string }
  | { kind: 'channel'; channel: ChannelCard }
  | { kind: 'hit'; hit: MessageHit }
)

type Parts = Omit<Filter, 'items'> & {
  /** What `filterChats` gave. */
  filtered: Rows
  /** All chats. */
  items: Rows
  /** Public channels and groups that the query found. */
  found: readonly ChannelCard[]
  hits: readonly MessageHit[]
  featured: readonly ChannelCard[]
  /** The person has no chat with anybody yet, so channels are offered. */
  aloneHere: boolean
  archived?: { count: number; unread: number }
}

/** What stands in the list from top to bottom. */
export function buildListRows(parts: Parts): ChatListEntry[] {
  const chats = parts.filtered.map((chat): ChatListEntry => ({ kind: 'chat', key: chat.id, chat }))
  // Comes before the archive check, so a search begun in the archive shows the sections without
  // the way back.
  if (cleanQuery(parts.query)) return foundRows(parts, chats)
  if (parts.archive) return [{ kind: 'archiveBack', key: 'archive-back' }, ...chats]
  const { archived, shownTab, folder, items, featured, text } = parts
  // A folder never offers channels; the 'all' tab does so only for someone without chats.
  const offer = !folder && (shownTab === 'channels' || (shownTab === 'all' && parts.aloneHere))
  return [
    ...(archived?.count ? [{ kind: 'archive', key: 'archive', ...archived } as const] : []),
    ...chats,
    ...(offer ? section('featured', text.channels.featured, channelsOutside(items, featured, 'ft-')) : []),
  ]
}

function foundRows({ items, filtered, found, hits, text, folder, shownTab }: Parts, chats: ChatListEntry[]) {
  // The kind in the person's own rows wins over the one the hit brings along, which serves for
  // conversations not in the list.
  const kinds = new Map<string, string>(items.map(({ id, kind }) => [id, kind]))
  const belongs = ({ conversationId, kind: own }: MessageHit) => {
    const kind = kinds.get(conversationId) ?? own
    return folder
      ? inFolder({ id: conversationId, kind: kind as ConversationKind }, folder)
      : inTab(kind, shownTab)
  }
  const messages = hits
    .filter(belongs)
    .map((hit): ChatListEntry => ({ kind: 'hit', key: `hit-${hit.id}`, hit }))
  // Compared with the filtered rows, not with all chats: what already stands under the chats
  // section isn't shown twice.
  const places = (isGroup: boolean) =>
    channelsOutside(
      filtered,
      found.filter(({ kind }) => (kind === 'group') === isGroup),
      'ch-',
    )
  return [
    ...section('chats', text.chats.sectionChats, chats),
    ...section('channels', text.channels.section, places(false)),
    ...section('groups', text.channels.groupsSection, places(true)),
    ...section('messages', text.chats.sectionMessages, messages),
  ]
}

/**
 * Leaves out channels whose id is among the rows. The prefix keeps their keys apart from chat
 * keys.
 */
function channelsOutside(rows: Rows, channels: readonly ChannelCard[], prefix: string): ChatListEntry[] {
  const shown = new Set(rows.map(({ id }) => id))
  return channels
    .filter(({ id }) => !shown.has(id))
    .map(channel => ({ kind: 'channel', key: prefix + channel.id, channel }))
}

/**
 * Without entries the label goes too, so no heading stands over nothing.
 */
const section = (name: string, label: string, entries: ChatListEntry[]): ChatListEntry[] =>
  entries.length ? [{ kind: 'label', key: `label-${name}`, label }, ...entries] : []

/** Keys of the entries right above a label, where no line is drawn. */
export const rowsBeforeLabel = (entries: readonly ChatListEntry[]) =>
  new Set(entries.filter((_, i) => entries[i + 1]?.kind === 'label').map(({ key }) => key))
