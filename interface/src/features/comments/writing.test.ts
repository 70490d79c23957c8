// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, it } from 'vitest'
import { begunEverywhere } from '@/lib/drafts/begun'
import { passArea } from '@/lib/messenger/account-scope'
import type { Comment } from '@/lib/messenger/areas/comments'
import { beginEdit, noteNewWords } from './writing'

it('keeps an edit for the next page once it has changed something', () => {
  passArea('ann')
  beginEdit('p', { id: 'c', body: 'Helo' } as Comment)
  // Unchanged words and blank ones both give an empty list, since neither is worth bringing back.
  // The last 'Helo' shows that undoing a change also drops what 'Hello' had kept.
  const kept = ['Helo', 'Hello', ' ', 'Helo'].map(words => {
    noteNewWords('p', words)
    return begunEverywhere().map(({ begun }) => begun.editing)
  })
  expect(kept).toEqual([[], [{ id: 'c', body: 'Hello' }], [], []])
})
