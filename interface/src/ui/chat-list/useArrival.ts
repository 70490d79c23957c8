/*
 * Turns the address's parameters into an opened chat or channel preview, beside the list where
 * `split` allows it and as a screen otherwise. A chat that the split list doesn't hold is looked
 * for first: the list is refreshed, then `lookedFor` makes the effect run again and choose between
 * pane and screen. Both effects wait until the tab is focused, and clear their parameters before
 * they open anything, which is what ends a request.
 */
import { useEffect, useRef, useState } from 'react'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { textOf } from '@/router/params'
import { router, useFocused, useParams } from '@/router/router'
import { openAt, openPreview, openRow, type Pane } from './pane'

type Wishes = {
  list: { items: readonly ConversationRow[]; refresh: () => Promise<void> }
  split: boolean
  change: (next: (pane: Pane) => Pane) => void
  /** Channels can be looked into beside the list. */
  canPreview: boolean
}

/** Opens what links, notifications and other screens ask for through the tab's address: each request once. */
export function useArrival({ list, split, change, canPreview }: Wishes) {
  const { items, refresh } = list
  const params = useParams()
  const focused = useFocused()
  const given = (name: string) => textOf(params[name]) || undefined
  const [open, topic, focus, preview] = ['open', 'openTopic', 'openFocus', 'preview'].map(given)

  /** The list was asked for this chat, and has answered. */
  const [lookedFor, setLookedFor] = useState<string>()
  // A ref beside the state, because it must hold at once: `items` changing during the refresh runs
  // the effect again, and this keeps it from asking twice.
  const lookingFor = useRef<string>(undefined)

  useEffect(() => {
    if (!open || !focused) return
    const taken = () => {
      lookingFor.current = undefined
      setLookedFor(undefined)
      router.setParams({ open: undefined, openTopic: undefined, openFocus: undefined })
    }
    const listed = items.some(({ id }) => id === open)
    if (split && listed) {
      taken()
      change(pane => (topic || focus ? openAt(pane, { id: open, topic, focus }) : openRow(pane, open)))
    } else if (!split || lookedFor === open) {
      taken()
      router.push({ pathname: '/chat/[id]', params: { id: open, topic, focus } })
    } else if (lookingFor.current !== open) {
      lookingFor.current = open
      void refresh().then(() => {
        // The answer is dropped if another chat has been asked for, or this one opened, in the
        // meantime.
        if (lookingFor.current === open) setLookedFor(open)
      })
    }
  }, [open, topic, focus, focused, split, items, lookedFor, refresh, change])

  useEffect(() => {
    if (!preview || !focused) return
    router.setParams({ preview: undefined })
    if (split && canPreview) change(pane => openPreview(pane, preview))
    else router.push({ pathname: '/c/[handle]', params: { handle: preview } })
  }, [preview, focused, split, canPreview, change])
}
