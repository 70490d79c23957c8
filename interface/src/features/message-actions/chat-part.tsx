/*
 * Hands an open chat what it needs for acting on messages: the actions themselves, the state of a
 * bubble, and the views around the rows. The chat's current state decides when the bars for pinned
 * and selected messages are shown.
 */
import { chatPart } from '@/ui/chat/parts'
import { ChatMenu } from './ChatMenu'
import { linkActions } from './links'
import { menuActions } from './menu'
import { ownRows } from './own-rows'
import { PinnedBar } from './PinnedBar'
import { SelectionBar } from './SelectionBar'
import { SelectRow } from './SelectRow'
import { Sheets } from './Sheets'

export const part = chatPart({
  actions: body => ({ ...menuActions(body), ...linkActions(body) }),
  allowed: { onOpenForward: ({ message }) => Boolean(message.forwardedFrom || message.forwardedName) },
  // With `picked` at 'a', bubble 'a' is picking and 'b' is dimmed; with null neither holds.
  useBubble: ({ id }, body) =>
    body.use(({ picked }) => ({ picking: picked === id, dimmed: picked !== null && picked !== id })),
  messageRows: ownRows,
  Head: { menu: { View: ChatMenu } },
  Strip: { pinned: { when: now => now.view !== 'topics' && now.view !== 'missing', View: PinnedBar } },
  Foot: { selection: { when: now => now.selection !== null, View: SelectionBar } },
  Row: SelectRow,
  Over: Sheets,
})
