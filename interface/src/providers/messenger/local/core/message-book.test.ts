/*
 * Drives one message book through 2000 pseudo-random changes and after each compares every chat's
 * own list with a filter of the whole state.
 */
import { expect, it } from 'vitest'
import { createMessageBook } from './message-book'
import type { DemoMessage, DemoState } from './records'

it('keeps each chat’s own list equal to the list of all, whatever changes', () => {
  const state: DemoState = { people: [], blocked: [], conversations: [], messages: [], calls: [] }
  const book = createMessageBook(state)
  const chats = ['a', 'b', 'c']
  let turn = 1
  const random = (below: number) => {
    // The fixed start makes each run the same, and the products stay near 1e14, below 2^53, so no
    // digit is lost.
    turn = (turn * 48_271) % 2_147_483_647
    return turn % below
  }
  const message = (i: number): DemoMessage => ({
    id: `m${i}`,
    conversationId: chats[random(3)]!,
    senderId: 'p',
    createdAt: new Date(random(50)).toISOString(),
    body: '',
    read: false,
  })
  for (let i = 0; i < 2000; i++) {
    const change = random(100)
    // Of a hundred values one removes a chat, 39 insert, 20 edit and 40 append.
    if (change === 0) book.removeChat(chats[random(3)]!)
    else if (change < 40) book.insert(message(i))
    else if (change < 60) book.edit(`m${random(i + 1)}`, { body: `${i}` })
    else book.append(message(i))
    for (const chat of chats)
      expect(book.of(chat)).toEqual(state.messages.filter(({ conversationId }) => conversationId === chat))
  }
  expect(state.messages.every(each => book.find(each.id) === each)).toBe(true)
})
