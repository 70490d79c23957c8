/*
 * Builds the rows of a chat and compares them as one line of text, which shows days, series and
 * the unread divider at a glance. The rows come newest first, so the helper turns them round to
 * read like the messages that went in. Day labels are cut down to the day of the month in local
 * time.
 */
import { expect, it, vi } from 'vitest'
import { buildRows, type HistoryRow } from './history-rows'
import type { MessageView } from './records/message'

// Local times, as days are those of the place where one reads.
const at = (day: number, time: string) => new Date(`2026-03-0${day}T${time}`).toISOString()

const message = (id: string, createdAt: string, more: Partial<MessageView> = {}): MessageView => ({
  id,
  body: id,
  senderId: 'anna',
  createdAt,
  mine: false,
  ...more,
})

/** Oldest first: a message with ^ is headed, one with $ ends its series. */
const written = (rows: readonly HistoryRow[]) =>
  rows
    .toReversed()
    .map(row => {
      if (row.kind === 'unread') return '---'
      if (row.kind === 'day') return row.label
      return `${row.headed ? '^' : ''}${row.id}${row.tailed ? '$' : ''}`
    })
    .join(' ')

const label = (time: string) => `[${new Date(time).getDate()}]`

it('joins what one person wrote in a row', () => {
  const mine = { mine: true, senderId: 'me' }
  const messages = [
    message('a', at(1, '10:00:00')),
    message('b', at(1, '10:04:59')),
    message('c', at(1, '10:09:59')),
    message('joined', at(1, '10:10:00'), { system: true }),
    message('d', at(1, '10:10:01')),
    message('e', at(1, '10:10:02'), mine),
    message('f', at(1, '23:59:59'), { senderId: 'boris' }),
    message('g', at(2, '00:00:01'), { senderId: 'boris' }),
  ]
  const rows = buildRows(messages, true, label)
  // From a to b it is 4:59 minutes, from b to c exactly five, which is no longer below the limit.
  // The system message parts c from d, though they are two seconds apart, and midnight parts f
  // from g. My own e gets no name above it.
  expect(written(rows)).toBe('[1] ^a b$ ^c$ ^joined$ ^d$ e$ ^f$ [2] ^g$')
  expect(written(buildRows(messages, false, label))).not.toContain('^')
})

it('begins the days anew for whoever has travelled', () => {
  const zone = process.env.TZ
  // The same objects go through all three zones, so days remembered from the zone before would
  // show up as wrong ones.
  const messages = [message('a', '2026-03-01T20:00:00Z'), message('b', '2026-03-01T23:00:00Z')]
  const there = (name: string) => {
    process.env.TZ = name
    return written(buildRows(messages, false, label))
  }
  // In Berlin 23:00 UTC is already midnight, so b falls on the second day there.
  expect([there('Europe/London'), there('Asia/Almaty'), there('Europe/Berlin')]).toEqual([
    '[1] a$ b$',
    '[2] a$ b$',
    '[1] a$ [2] b$',
  ])
  process.env.TZ = zone
  // Assigning undefined to an environment variable stores the text "undefined", so it has to be
  // deleted.
  if (zone === undefined) delete process.env.TZ
})

it('gives a day that comes back an id of its own', () => {
  const messages = [at(1, '10:00'), at(2, '10:00'), at(1, '11:00')].map((time, n) => message(`m${n}`, time))
  const days = buildRows(messages, false, label).filter(({ kind }) => kind === 'day')
  expect(new Set(days.map(({ id }) => id)).size).toBe(3)
  // The newest day comes first. It is the second time for that day, so the id of its first message
  // is added.
  expect(days[0]?.id).toMatch(/-m2$/)
})

it('lets what wasn’t sent begin no day', () => {
  const unsent = { mine: true, status: 'failed' } as const
  const messages = [
    message('a', at(1, '10:00')),
    message('b', at(2, '10:00')),
    message('left', at(1, '11:00'), unsent),
    message('c', at(2, '11:00'), unsent),
  ]
  // "left" is older than b and stays under b's day without a heading. As its own day differs from
  // both neighbours', no series runs through it.
  expect(written(buildRows(messages, false, label))).toBe('[1] a$ [2] b$ left$ c$')
})

const [first, second, third] = [at(1, '10:00:00'), at(1, '10:00:01'), at(1, '10:00:02')]
// After the name come `readAt`, `upTo`, whether the messages are mine, and the rows. The divider
// doesn't end a series: a has no $ before it.
it.each<[string, string | null | undefined, number | undefined, boolean, string]>([
  ['over the first one that is later', first, undefined, false, '[1] a --- b c$'],
  ['nowhere when I never read', null, undefined, false, '[1] a b c$'],
  ['nowhere for a time that is none', 'soon', undefined, false, '[1] a b c$'],
  ['nowhere over what came since', first, Date.parse(first), false, '[1] a b c$'],
  ['nowhere over my own', first, undefined, true, '[1] a b c$'],
])('puts the unread divider %s', (_, readAt, upTo, mine, expected) => {
  const messages = [
    message('a', first, { mine }),
    message('b', second, { mine }),
    message('c', third, { mine }),
  ]
  expect(written(buildRows(messages, false, label, readAt, upTo))).toBe(expected)
})

it('puts no unread divider over an imported message', () => {
  const imported = { source: 'telegram', author: 'Anna', as: null, byMe: false } as const
  const messages = [message('a', first), message('b', second, { imported }), message('c', third)]
  // b is the first one later than `readAt`, but it is imported, so the divider waits for c.
  expect(written(buildRows(messages, false, label, first))).toBe('[1] a$ b$ --- c$')
})

it('finds what a reply answers, and says whether it still may', () => {
  const loaded = message('loaded', first)
  const fetched = message('fetched', first)
  // Undefined means that nobody has asked yet, which the rows show as still being looked for.
  const parentOf = vi.fn((id: string) => (id === 'fetched' ? fetched : id === 'gone' ? 'gone' : undefined))
  const replies = ['loaded', 'fetched', 'gone', 'unasked'].map(id =>
    message(`to ${id}`, second, { replyToId: id }),
  )
  const parents = buildRows([loaded, ...replies], false, label, null, undefined, parentOf)
    .toReversed()
    .flatMap(row => (row.kind === 'message' ? [row.parent ?? row.parentPending] : []))
  // The first is the loaded message, which answers nothing; the fourth answers one that is gone,
  // so it has no parent and waits for none.
  expect(parents).toEqual([undefined, loaded, fetched, undefined, true])
  expect(parentOf).not.toHaveBeenCalledWith('loaded')
})
