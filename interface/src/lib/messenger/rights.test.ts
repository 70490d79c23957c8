/*
 * Checks who may post and pin, and how an admin's list of rights is read. The view helper builds
 * just the three fields that the checks look at, so each case shows only the kind, the role and
 * the list.
 */
import { expect, it } from 'vitest'
import { hasEveryRight, rightsCount } from './admin-rights'
import type { AdminRight, ConversationView } from './records/conversation'
import { ADMIN_RIGHTS, may, mayPin, rightsOf } from './rights'

const view = (
  kind: ConversationView['kind'],
  myRole?: ConversationView['myRole'],
  myRights?: AdminRight[],
) => ({
  kind,
  myRole,
  myRights,
})

// A missing list and an empty one are opposites for an admin: without a list every right is held.
// For an owner the list isn't read at all.
it.each([
  ['an owner, whatever the list says', view('channel', 'owner', []), true],
  ['an admin without a list', view('channel', 'admin'), true],
  ['an admin with the right', view('channel', 'admin', ['post']), true],
  ['an admin with other rights', view('channel', 'admin', ['edit', 'delete']), false],
  ['a member', view('channel', 'member'), false],
  ['nobody yet', null, false],
])('lets %s post or not', (_who, conversation, allowed) => {
  expect(may(conversation, 'post')).toBe(allowed)
})

it('asks for another right to pin in each kind of conversation', () => {
  expect(mayPin(view('dm'))).toBe(true)
  expect(mayPin(view('group', 'admin', ['pin']))).toBe(true)
  expect(mayPin(view('group', 'admin', ['edit']))).toBe(false)
  // The same list that allows pinning in a group fails here, because a channel asks for "edit".
  expect(mayPin(view('channel', 'admin', ['pin']))).toBe(false)
  expect(mayPin(view('channel', 'admin', ['edit']))).toBe(true)
})

it('counts only rights that exist and mean something there', () => {
  // The cast lets in "fly", which rightsOf drops. Of the two rights left, only one counts in a
  // group.
  const rights = ['post', 'pin', 'fly'] as AdminRight[]
  expect(rightsOf({ role: 'admin', rights })).toEqual(['post', 'pin'])
  expect(rightsCount({ role: 'admin', rights }, 'group')).toBe(1)
  expect(rightsOf({ role: 'member', rights })).toEqual([])
  expect(hasEveryRight({ role: 'admin', rights: null }, 'group')).toBe(true)
  expect(
    hasEveryRight({ role: 'admin', rights: ADMIN_RIGHTS.filter(right => right !== 'pin') }, 'channel'),
  ).toBe(true)
  expect(hasEveryRight({ role: 'admin', rights: ['post'] }, 'channel')).toBe(false)
})
