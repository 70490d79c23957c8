/*
 * Holds messages until their time and delivers them from a repeating check. A message enters as
 * pending and leaves when it is delivered or cancelled; if the person can no longer write in the
 * chat by then, it stays as failed. The list is replaced on every change and never altered in
 * place, so a loop over an earlier selection stays valid.
 */
import type { ScheduledApi, ScheduledMessage } from '@/lib/messenger/areas/scheduled'
import { uniqueNow } from '@/lib/messenger/clock'
import { contentOf, isDue, timeAhead } from './core/plans'
import { ME } from './core/records'
import { type DemoServices, letters } from './core/services'

const EARLIEST_MS = 30_000
const LATEST_MS = 366 * 86_400_000
const MOST_IN_CHAT = 100
const CHECK_MS = 15_000

/**
 * Scheduling and moving share this window of 30 s to 366 days.
 */
const timeOf = (sendAt?: string | null) => timeAhead(sendAt, EARLIEST_MS, LATEST_MS)

/** What waits here is forgotten with the object. */
export function scheduled({ conversationOf, topicGate, deliver, timers }: DemoServices) {
  let items: readonly ScheduledMessage[] = []

  function canWriteIn(conversationId: string) {
    const conversation = conversationOf(conversationId)
    return (
      conversation !== undefined && conversation.kind !== 'channel' && conversation.memberIds.includes(ME)
    )
  }

  function requireAccess(conversationId: string) {
    if (!canWriteIn(conversationId)) throw new Error('no_access')
  }

  // `filter` makes a new array, so sorting leaves `items` alone. Equal times keep the order in
  // which they stand there.
  const bySendAt = (wanted: (item: ScheduledMessage) => boolean) =>
    items.filter(wanted).sort((a, b) => a.sendAt.localeCompare(b.sendAt))

  const itemsOf = (id: string) => bySendAt(({ conversationId }) => conversationId === id)

  // Compares by identity, so it needs the very object from `items`; a copy would remove nothing.
  const without = (gone: ScheduledMessage) => items.filter(item => item !== gone)

  timers.every(CHECK_MS, () => {
    for (const item of bySendAt(({ status, sendAt }) => status === 'pending' && isDue(sendAt))) {
      // Taken out before delivery, so that no later check can send it again.
      items = without(item)
      if (canWriteIn(item.conversationId)) deliver(item)
      else items = [...items, { ...item, status: 'failed', error: 'no_right' }]
    }
  })

  return {
    async scheduleMessage(conversationId, message) {
      const { topicId = null, replyToId = null, quote } = message
      requireAccess(conversationId)
      topicGate(conversationId, topicId)
      const sendAt = timeOf(message.sendAt)
      const content = contentOf(message.body, message.photos)
      // A quote is kept only for a reply without photos; a blank one becomes null.
      const replyQuote = (replyToId && !content.photos.length && quote?.trim()) || null
      // Failed messages count towards the 100 as well.
      if (itemsOf(conversationId).length >= MOST_IN_CHAT) throw new Error('VE045')
      const id = `sched-msg-${uniqueNow()}-${letters(4)}`
      const answered = { replyToId, replyQuote, topicId }
      items = [
        ...items,
        { id, conversationId, ...content, ...answered, sendAt, status: 'pending', error: null },
      ]
    },
    listScheduledMessages: async conversationId => itemsOf(conversationId).map(item => ({ ...item })),
    async manageScheduledMessage(id, action, sendAt) {
      const item = items.find(item => item.id === id)
      if (!item) throw new Error('VE043')
      if (action === 'move') {
        // A failed message becomes pending again with its new time.
        const moved: ScheduledMessage = { ...item, sendAt: timeOf(sendAt), status: 'pending', error: null }
        items = items.map(each => (each === item ? moved : each))
        return
      }
      // Checked before the removal, so a refused "now" loses nothing.
      if (action === 'now') requireAccess(item.conversationId)
      items = without(item)
      if (action === 'now') deliver(item)
    },
    async scheduledSummary(conversationId) {
      const all = itemsOf(conversationId)
      const pending = all.filter(({ status }) => status === 'pending')
      // The list is sorted by time, so the first pending item is the next one.
      return { count: all.length, failed: all.length - pending.length, next: pending[0]?.sendAt ?? null }
    },
  } satisfies ScheduledApi
}
