import { useLayoutEffect, useMemo, useState } from 'react'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { createStore, useStore } from '@/lib/store'
import { type Params, textOf } from '@/router/params'
import { router, stack, useFocused, usePlace } from '@/router/router'
import { topOf } from '@/router/stack'
import { isBegunOver, onceNothingIsBegunOver } from '@/ui/chat/begun-over'
import { moveToScreen } from '@/ui/chat/move-to-screen'
import { closeChat, emptyPane, type OpenChat, openAt, type Pane } from './pane'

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

/**
 * What stands beside the list. Its chat is in the tab's address: a reload keeps it, and Back leads to the one before.
 * It goes with its chat, and to a screen of its own when the window is too narrow. What is begun over the chat lives in
 * its view: until the last of it has closed, the view stays and has the tab for itself.
 */
export function usePane({ items, loading }: List, split: boolean) {
  const { route, params } = usePlace()
  const focused = useFocused()
  const [store] = useState(() => createStore(emptyPane))
  const known = useStore(store)
  const pane = useMemo(() => {
    const chat = chatIn(params)
    if (isSame(known.chat, chat)) return known
    return chat ? openAt(known, chat) : closeChat(known)
  }, [known, params])
  useLayoutEffect(() => store.set(pane), [store, pane])

  const [change] = useState(() => (next: (pane: Pane) => Pane) => {
    const before = store.get()
    const after = next(before)
    store.set(after)
    const inFront = topOf(stack.get()).route === route
    if (inFront && !isSame(before.chat, after.chat))
      router.setParams(asParams(after.chat), after.chat ? 'push' : 'back')
  })

  const { chat, place } = pane
  const [wasSplit, noteSplit] = useState(split)
  const [stays, stay] = useState(false)
  if (split !== wasSplit) {
    noteSplit(split)
    stay(!split && chat !== null && isBegunOver(chat.id))
  }

  const gone = chat !== null && !loading && !items.some(({ id }) => id === chat.id)
  useLayoutEffect(() => {
    if (!focused || !chat) return
    if (gone) change(closeChat)
    else if (!split)
      return onceNothingIsBegunOver(chat.id, () => {
        stay(false)
        moveToScreen(chat.id, place, asParams(null))
      })
  }, [focused, chat, place, gone, split, change])

  return { pane, change, alone: stays && chat !== null }
}
