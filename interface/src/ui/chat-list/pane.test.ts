/*
 * Checks what the pane functions keep and what they make anew. The table compares `chatKeyOf`
 * before and after a step, as equal keys stand for the same view; the last test follows the
 * identity and the preview from one step to the next.
 */
import { expect, it } from 'vitest'
import { chatKeyOf, emptyPane, openAt, openPreview, openRow, openTrack, type Pane } from './pane'

const identity = { kind: 'about', id: 'a' } as const
/**
 * The identity is added afterwards, since `openRow` from the empty pane leaves it null.
 */
const open: Pane = { ...openRow(emptyPane, 'a'), identity }
const inTopic = openAt(emptyPane, { id: 'a', topic: 't' })

it.each<[string, Pane, Pane, boolean]>([
  ['the row of the open chat', open, openRow(open, 'a'), true],
  ['the row of another chat', open, openRow(open, 'b'), false],
  ['the row of a chat that is open at a topic', inTopic, openRow(inTopic, 'a'), false],
  [
    'a message in it, twice',
    openAt(open, { id: 'a', focus: 'm' }),
    openAt(openAt(open, { id: 'a', focus: 'm' }), { id: 'a', focus: 'm' }),
    false,
  ],
  ['what plays in the open topic', inTopic, openTrack(inTopic, 'a', 't'), true],
  ['what plays in another topic', inTopic, openTrack(inTopic, 'a'), false],
])('keeps the view or makes a new one: %s', (_, before, after, same) => {
  expect(chatKeyOf(before) === chatKeyOf(after)).toBe(same)
})

it('lets go of what lay over another chat', () => {
  // The same chat, so the very same object is carried over.
  expect(openAt(open, { id: 'a', focus: 'm' }).identity).toBe(identity)
  expect(openRow(open, 'b').identity).toBe(null)
  expect(openPreview(open, 'news')).toMatchObject({ chat: null, identity: null, preview: 'news' })
  expect(openRow(openPreview(open, 'news'), 'a').preview).toBe(null)
})
