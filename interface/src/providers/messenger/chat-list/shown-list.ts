import { areaEpoch } from '@/lib/messenger/account-scope'
import {
  diskConversations,
  listEpoch,
  readConversations,
  writeConversations,
} from '@/lib/messenger/cache/lists'
import { isUntouchedDm } from '@/lib/messenger/chat-title'
import { laterOf } from '@/lib/messenger/message-order'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { keepSame, sameFields } from '@/lib/messenger/same-fields'
import { serverClock, serverNow } from '@/lib/server-time'
import { createStore, type Readable } from '@/lib/store'
import { later } from '@/lib/timers'
import { withConversationNames } from '@/providers/messenger/contact-names'

export type Rows = readonly ConversationRow[]

const LONGEST_WAIT_MS = 2_000_000_000

type ListStatus = {
  /** There is no list to show yet. */
  loading: boolean
  /** Why there is none, or why it may be old; only once that has lasted. */
  error: string | null
  connecting: boolean
  /** A refresh after a return to the app is taking long. */
  updating: boolean
}

let muted = new Map<string, boolean>()

/** Undefined when the chat isn't in the list. */
export const mutedInList = (chatId: string) => muted.get(chatId)

/** Only of chats that the list shows. */
const unreadIn = (rows: Rows) =>
  rows.reduce((sum, row) => (row.archived || isUntouchedDm(row) ? sum : sum + row.unread), 0)

const endOf = ({ previewEndsAt }: ConversationRow) => Date.parse(previewEndsAt ?? '')

const ENDED = {
  preview: '',
  previewType: 'gone',
  previewAuthor: undefined,
  previewMine: false,
  previewRead: undefined,
  previewEndsAt: undefined,
}

/** A message that deletes itself takes its words along, also while the server can't say so. */
function withoutEnded(rows: Rows): Rows {
  const now = serverNow()
  return rows.some(row => endOf(row) <= now)
    ? rows.map(row => (endOf(row) <= now ? { ...row, ...ENDED } : row))
    : rows
}

export type ShownList = ReturnType<typeof createShownList>

/** The chats on the screen, at first those that are stored. Whoever needs one part of it hears of no other. */
export function createShownList() {
  let rows: Rows = []
  let area = areaEpoch()
  /** What the storage holds. */
  let written = { rows, epoch: listEpoch() }

  const items = createStore(rows)
  const total = createStore(0)
  const status = createStore<ListStatus>({ loading: true, error: null, connecting: false, updating: false })

  const layNames = () => items.set(withConversationNames(rows))

  let stopWaiting = () => {}

  function show(next: Rows) {
    rows = withoutEnded(next)
    if (rows !== next) keep()
    stopWaiting()
    const ends = rows.map(endOf).filter(Boolean)
    if (ends.length)
      stopWaiting = later(Math.min(Math.max(0, Math.min(...ends) - serverNow()), LONGEST_WAIT_MS), () =>
        show(rows),
      )
    muted = new Map(rows.map(row => [row.id, row.muted]))
    total.set(unreadIn(rows))
    layNames()
  }

  /** Stores the list, unless that is what the storage holds. */
  function keep() {
    const disk = diskConversations(rows)
    if (written.epoch === listEpoch() && keepSame(written.rows, disk) === written.rows) return
    written = { rows: disk, epoch: listEpoch() }
    writeConversations(disk)
  }

  function readStored() {
    const stored = readConversations() ?? []
    area = areaEpoch()
    written = { rows: stored, epoch: listEpoch() }
    show(keepSame(rows, stored))
  }
  readStored()
  serverClock.subscribe(() => show(rows))

  function tell(change: Partial<ListStatus>) {
    const next = { ...status.get(), ...change }
    if (!sameFields(next, status.get())) status.set(next)
  }
  tell({ loading: !rows.length })

  return {
    /** With the person's own names for others. */
    items: items as Readable<Rows>,
    /** Unread messages in chats that aren't archived. */
    total: total as Readable<number>,
    status: status as Readable<ListStatus>,

    /** As the messenger gave them. */
    rows: () => rows,
    rowOf: (chatId: string) => rows.find(({ id }) => id === chatId),
    show,
    layNames,
    tell,

    /** Another messenger comes. After a switch of accounts the list is that of the new one, or empty. */
    startOver() {
      if (area === areaEpoch()) layNames()
      else readStored()
      tell({ loading: !rows.length, error: null, connecting: false })
    },

    keep,

    /** Shows a chat as read before the server knows. */
    markRead(chatId: string) {
      if (rows.some(({ id, unread }) => id === chatId && unread > 0))
        show(rows.map(row => (row.id === chatId ? { ...row, unread: 0 } : row)))
    },

    /** Shows when the other one of a direct chat was there, unless the list knows of a later time. */
    markSeen(chatId: string, seenAt: string | null) {
      const known = rows.find(({ id }) => id === chatId)?.peerLastSeenAt
      if (known && seenAt && laterOf(known, seenAt) !== known)
        show(rows.map(row => (row.id === chatId ? { ...row, peerLastSeenAt: seenAt } : row)))
    },
  }
}
