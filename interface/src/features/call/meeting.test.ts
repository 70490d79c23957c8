/*
 * Checks `meet` case by case: what becomes of a ring while no call, or another one, is held.
 */
import { expect, it } from 'vitest'
import { meet } from './meeting'

it.each([
  ['nothing runs', {}, null, 'ring'],
  ['somebody else calls', { conversationId: 'other' }, {}, 'miss'],
  ['a group calls', { conversationId: 'other', group: true }, {}, 'dismiss'],
  ['it is the very call that runs', { id: 'M' }, {}, 'dismiss'],
  ['they have lost the call and ring anew', {}, {}, 'ring'],
  ['both ring, and mine has no id yet', {}, { id: null, isRinging: true }, 'wait'],
  ['both ring, and theirs comes first', { id: 'A' }, { isRinging: true }, 'join'],
  ['both ring, and mine comes first', { id: 'Z' }, { isRinging: true }, 'dismiss'],
] as const)('when %s', (_, ring, held, becomes) => {
  // The ids differ in case on purpose: 'Z' is compared as 'z', which comes after 'm', so mine
  // lives. Compared raw, 'Z' would come before 'm' and give 'join'.
  const mine = { conversationId: 'chat', id: 'm', isRinging: false }
  const theirs = { id: 'z', conversationId: 'chat', group: false }
  expect(meet({ ...theirs, ...ring }, held && { ...mine, ...held })).toBe(becomes)
})
