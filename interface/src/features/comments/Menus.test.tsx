// @vitest-environment jsdom
import type { ReactElement } from 'react'
import { expect, it } from 'vitest'
import type { Comment } from '@/lib/messenger/areas/comments'
import { notReady } from '@/lib/messenger/not-ready'
import type { MessageView } from '@/lib/messenger/records/message'
import { openHook } from '@/providers/messenger/testing'
import type { SheetAction } from '@/ui/kit/ActionSheet'
import { Menus, type Opened } from './Menus'
import type { Thread } from './use-thread'

/**
 * Menus returns a fragment whose first child is the sheet, and the tests read it straight from
 * that element, so another child put before the sheet would break them.
 */
type Shown = ReactElement<{ children: [ReactElement<{ actions: SheetAction[] }>, unknown] }>

const comment = { id: 'c1', body: 'Words', mine: false, authorId: 'bob', authorName: 'Bob' } as Comment
const post = { id: 'p1', body: 'Words', mine: false } as MessageView
/**
 * Only the list is needed, since the other methods of a thread are called on a press and nothing
 * is pressed here.
 */
const thread = { comments: [comment] } as unknown as Thread
const ignore = () => {}

/**
 * Calls Menus as a plain function within a hook host and returns the keys of its actions. The
 * expectations compare whole arrays, so the order of the entries counts too.
 */
async function offered(opened: Opened, guarded: boolean, closed = false) {
  const rest = { thread, postId: 'p1', onClose: ignore, onReply: ignore, onFocus: ignore }
  const hook = await openHook(notReady, () => Menus({ opened, guarded, closed, ...rest }))
  const { actions } = (hook.now() as Shown).props.children[0].props
  await hook.close()
  return actions.map(({ key }) => key)
}

it('offers nothing that takes words out of a protected channel', async () => {
  expect(await offered({ comment }, false)).toEqual(['reply', 'quote', 'copy'])
  expect(await offered({ comment }, true)).toEqual(['reply'])
  expect(await offered({ post }, false)).toEqual(['quote', 'copy'])
  expect(await offered({ post }, true)).toEqual([])
})

it('begins nothing where nobody writes', async () => {
  // Copying stays, as a closed channel can still be read.
  expect(await offered({ comment }, false, true)).toEqual(['copy'])
  expect(await offered({ post }, false, true)).toEqual(['copy'])
})
