/*
 * Takes one tracker through a growing list, where each step builds on what the earlier ones have
 * shown it.
 */
import { expect, it } from 'vitest'
import { createFresh } from './fresh'
import type { MessageView } from './records/message'

const message = (id: string, mine = false): MessageView => ({
  id,
  mine,
  body: id,
  senderId: 'anna',
  createdAt: '2026-03-01T10:00:00Z',
})

it('lets in what comes while one looks, once, and neither older pages nor the copy of what I sent', () => {
  const fresh = createFresh()
  const [a, b, c] = ['a', 'b', 'c'].map(id => message(id)) as [MessageView, MessageView, MessageView]
  // Taking an id uses it up, so what is returned here can't be taken again.
  const sees = (...messages: MessageView[]) => {
    fresh.see(messages)
    return messages.filter(({ id }) => fresh.take(id)).map(({ id }) => id)
  }
  expect(sees()).toEqual([])
  expect(sees(b)).toEqual([])
  // The new one stands before the first known message, as an older page does.
  expect(sees(a, b)).toEqual([])
  expect(sees(a, b, c)).toEqual(['c'])
  expect(fresh.take('c')).toBe(false)
  expect(sees(a, b, c, message('draft-1', true))).toEqual(['draft-1'])
  expect(sees(a, b, c, message('d', true))).toEqual([])
})
