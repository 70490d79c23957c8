import { seriesKey } from '@/lib/media-kinds/imported'
import { dayKey } from '@/lib/media-kinds/people'
import { isUnsent } from './chat-merge'
import type { MessageView } from './records/message'

export type MessageRow = {
  kind: 'message'
  id: string
  message: MessageView
  /** The first of a series: the sender's name stands above it. */
  headed: boolean
  /** The last of a series. */
  tailed: boolean
  /** The message that this one answers. */
  parent?: MessageView
  /** It is still being looked for. */
  parentPending?: true
}

export type HistoryRow =
  /** `at`: the time of the day's first message. */
  | { kind: 'day'; id: string; label: string; at: string }
  | { kind: 'unread'; id: typeof UNREAD_ID }
  | MessageRow

/** What is known of a message that isn't loaded. Undefined: nobody has asked for it yet. */
export type KnownParent = MessageView | 'gone' | 'pending' | undefined

const UNREAD_ID = 'unread-divider'
const SERIES_MS = 300_000

const dayId = (key: string) => `day-${key}`

type Moment = { day: string; ms: number }

/** A message keeps its object until it changes, and a long history asks again with each arrival. */
let moments = new WeakMap<MessageView, Moment>()
let zone = Number.NaN

/** Days begin and end elsewhere in another time zone. */
function followZone() {
  const now = new Date().getTimezoneOffset()
  if (now !== zone) moments = new WeakMap()
  zone = now
}

function momentOf(message: MessageView): Moment {
  let moment = moments.get(message)
  if (!moment) {
    moment = { day: dayKey(message.createdAt), ms: Date.parse(message.createdAt) }
    moments.set(message, moment)
  }
  return moment
}

function continues(earlier: MessageView | undefined, later: MessageView | undefined): boolean {
  if (!earlier || !later || earlier.system || later.system) return false
  const [from, to] = [momentOf(earlier), momentOf(later)]
  return seriesKey(earlier) === seriesKey(later) && from.day === to.day && to.ms - from.ms < SERIES_MS
}

/**
 * A chat's messages, oldest first, as the rows of its list, newest first. What others wrote after `readAt` and up to
 * `upTo` stands under the unread divider.
 */
export function buildRows(
  messages: readonly MessageView[],
  showNames: boolean,
  dayLabel: (time: string) => string,
  readAt?: string | null,
  upTo = Number.POSITIVE_INFINITY,
  parentOf?: (id: string) => KnownParent,
): HistoryRow[] {
  followZone()
  const loaded = new Map(messages.map(message => [message.id, message]))
  // Without a readable time no message is later than it.
  const read = readAt ? Date.parse(readAt) : Number.NaN
  const rows: HistoryRow[] = []
  const days = new Set<string>()
  let divided = false
  /** Of the last message that stands where its time belongs. */
  let newest: Moment | undefined

  messages.forEach((message, index) => {
    const [before, after] = [messages[index - 1], messages[index + 1]]
    const { id, createdAt, replyToId } = message
    const moment = momentOf(message)
    const { day, ms } = moment
    // What wasn't sent stands last, however long ago it was written.
    const leftOver = newest !== undefined && isUnsent(message) && ms < newest.ms
    if (!leftOver && newest?.day !== day) {
      // Imported history may come back to a day.
      rows.push({
        kind: 'day',
        id: days.has(day) ? `${dayId(day)}-${id}` : dayId(day),
        label: dayLabel(createdAt),
        at: createdAt,
      })
      days.add(day)
    }
    if (!leftOver) newest = moment
    if (!divided && !message.mine && !message.imported && ms > read && ms <= upTo) {
      divided = true
      rows.push({ kind: 'unread', id: UNREAD_ID })
    }
    const row: MessageRow = {
      kind: 'message',
      id,
      message,
      headed: showNames && !message.mine && !continues(before, message),
      tailed: !continues(message, after),
    }
    if (replyToId) {
      const known = loaded.get(replyToId) ?? parentOf?.(replyToId)
      if (typeof known === 'object') row.parent = known
      else if (parentOf && known !== 'gone') row.parentPending = true
    }
    rows.push(row)
  })
  return rows.reverse()
}
