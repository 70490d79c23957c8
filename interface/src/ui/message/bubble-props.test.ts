/*
 * Checks that `sameMessage` compares messages by their contents, however deep a difference lies.
 * The sample fills the nested fields, attachments, reactions, buttons and poll, so that each can
 * be changed alone.
 */
import { expect, it } from 'vitest'
import type { MessageView, Poll } from '@/lib/messenger/records/message'
import { sameMessage } from './bubble-props'

const poll = { question: 'When?', options: ['Now', 'Later'], counts: [1, 0], mine: null } as unknown as Poll
const message: MessageView = {
  id: '1',
  body: 'Hello',
  senderId: 'anna',
  createdAt: '2026-05-01T10:00:00.000Z',
  mine: false,
  attachments: [{ kind: 'image', url: 'a.jpg', mime: 'image/jpeg' }],
  reactions: [{ emoji: '👍', sticker: null, count: 1, mine: false }],
  replyMarkup: { inline_keyboard: [[{ text: 'Yes' }]] },
  poll,
}

// The clone shares no object with the sample, so comparing by identity would fail. A field that is
// null or undefined must equal one that isn't there.
it('knows a message again in the next answer', () => {
  expect(sameMessage(message, structuredClone(message))).toBe(true)
  expect(sameMessage(message, { ...message, editedAt: null, effect: undefined })).toBe(true)
})

it.each<[string, Partial<MessageView>]>([
  ['words', { body: 'Hello!' }],
  ['a tick', { status: 'read' }],
  ['one more reaction', { reactions: [{ emoji: '👍', sticker: null, count: 2, mine: false }] }],
  ['a photo less', { attachments: [] }],
  ['a vote', { poll: { ...poll, counts: [1, 1] } }],
  ['no poll', { poll: null }],
  ['another button', { replyMarkup: { inline_keyboard: [[{ text: 'No' }]] } }],
])('notices %s', (_, change) => {
  // Asked both ways round, because `status` exists on one side only and a walk over the other
  // side's fields would miss it.
  expect(sameMessage(message, { ...message, ...change })).toBe(false)
  expect(sameMessage({ ...message, ...change }, message)).toBe(false)
})
