import { expect, it } from 'vitest'
import type { MessageView } from '@/lib/messenger/records/message'
import type { ChatBody } from './chat-body'
import { latestOf } from './message-now'

const written = (hour: number, status?: MessageView['status']) =>
  ({ id: `m${hour}`, createdAt: `2026-03-01T${hour}:00:00Z`, status }) as MessageView

it.each([
  { what: 'deleted between others', shown: [written(10), written(14)], isGone: true },
  { what: 'older than all that is loaded', shown: [written(13), written(14)], isGone: false },
  {
    what: 'so with an old one that was never sent',
    shown: [written(13), written(10, 'failed')],
    isGone: false,
  },
])('tells of a message whether it has gone: $what', ({ shown, isGone }) => {
  const session = { messages: shown, hasOlder: true, hasNewer: false }
  const body = { now: () => ({ session }) } as unknown as ChatBody
  expect(latestOf(body, written(12)) === undefined).toBe(isGone)
})
