import { useContext, useLayoutEffect, useMemo, useState } from 'react'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { createStore, useStore } from '@/lib/store'
import { listsAnswered } from '@/providers/messenger/chat-list/answered'
import { useCloseOnBack } from '@/router/back'
import type { Step } from '@/router/history'
import { type Params, textOf } from '@/router/params'
import { leaveChatOf, PlaceContext, router, stack, useFocused, usePlace } from '@/router/router'
import { topOf } from '@/router/stack'
import { isBegunOver, onceNothingIsBegunOver } from '@/ui/chat/begun-over'
import { moveToScreen } from '@/ui/chat/move-to-screen'
import { chatKeyOf, closeChat, emptyPane, type OpenChat, openAt, type Pane, placeIn } from './pane'

type List = { items: readonly ConversationRow[]; loading: boolean }

function chatIn(params: Params): OpenChat | null {
  const [id, topic, focus] = ['chat', 'topic', 'focus'].map(name => textOf(params[name]) || undefined)
  return id ? { id, topic, focus } : null
}

const asParams = (chat: OpenChat | null): Params => ({
  chat: chat?.id,
  topic: chat?.topic,
  focus: chat?.focus,
})

const isSame = (a: OpenChat | null, b: OpenChat | null) =>
  a?.id === b?.id && a?.topic === b?.topic && a?.focus === b?.focus

/** The pane, and the address that it has. `step`: a preview took a chat's place, to which Back leads. */
type Known = { pane: Pane; address: OpenChat | null; step?: boolean }

/** How the browser's history takes what comes after it. */
function stepTo({ pane, step }: Known, after: Pane): Step {
  if (after.chat) return step ? 'replace' : 'push'
  return after.preview ? 'push' : 'back'
}

/**
 * What stands beside the list. Its chat is in the tab's address: a reload keeps it, and Back leads to the one before.
 * It goes with its chat, and to a screen of its own when the window is too narrow. What is begun over the chat lives in
 * its view: until the last of it has closed, the view stays and has the tab for itself.
 */
export function usePane({ items, loading }: List, split: boolean) {
  const { route, params } = usePlace()
  const key = useContext(PlaceContext)!.key
  const focused = useFocused()
  const [store] = useState(() => createStore<Known>({ pane: emptyPane, address: null }))
  const before = useStore(store)
  const known = useMemo(() => {
    const address = chatIn(params)
    if (isSame(before.address, address)) return before
    return { pane: address ? openAt(before.pane, address) : closeChat(before.pane), address }
  }, [before, params])
  useLayoutEffect(() => store.set(known), [store, known])

  const [change] = useState(() => (next: (pane: Pane) => Pane) => {
    function turn() {
      const before = store.get()
      const { pane, address } = before
      const after = next(pane)
      const isOther = !isSame(pane.chat, after.chat)
      const step = !after.chat && (before.step || (pane.chat !== null && after.preview !== null))
      store.set({ pane: after, address: isOther ? after.chat : address, step })
      const inFront = topOf(stack.get()).route === route
      if (inFront && isOther) router.setParams(asParams(after.chat), stepTo(before, after))
    }
    const { pane } = store.get()
    // A new view takes along what was begun over the last one.
    if (pane.chat && chatKeyOf(next(pane)) !== chatKeyOf(pane)) leaveChatOf({ key, route }, turn)
    else turn()
  })

  const { pane } = known
  const { chat, place } = pane
  // With no chat before it, the history has no step for it.
  useCloseOnBack(split && pane.preview !== null && !known.step, () => change(closeChat))
  const [wasSplit, noteSplit] = useState(split)
  const [stays, stay] = useState(false)
  if (split !== wasSplit) {
    noteSplit(split)
    stay(!split && chat !== null && isBegunOver(chat.id))
  }

  // What is stored may not have it yet.
  const answered = useStore(listsAnswered, lists => lists > 0)
  const gone = chat !== null && !loading && answered && !items.some(({ id }) => id === chat.id)
  useLayoutEffect(() => {
    if (!focused || !chat) return
    if (gone) change(closeChat)
    else if (!split)
      return onceNothingIsBegunOver(chat.id, () => {
        stay(false)
        moveToScreen(chat.id, place, asParams(null))
      })
  }, [focused, chat, place, gone, split, change])

  // A reload goes on where the person has got to.
  useLayoutEffect(() => {
    const address = placeIn(known.pane)
    if (!focused || !split || !address || isSame(address, known.address)) return
    store.set({ ...known, address })
    router.setParams(asParams(address), 'replace')
  }, [focused, split, known, store])

  return { pane, change, alone: stays && chat !== null }
}
