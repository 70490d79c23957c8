import { useEffect } from 'react'
import type { MessageView } from '@/lib/messenger/records/message'
import { every } from '@/lib/timers'
import { topModal } from '@/ui/kit/modal-stack'
import type { ChatBody } from './chat-body'

const LOOKS_EVERY_MS = 30_000
/** Whoever has scrolled this far reads older messages. */
const READS_AFTER = 48

/** A chat that stays open for a week lets old messages go, unless somebody reads them or has begun something with one. */
export function useLetGoOldest(body: ChatBody, keepParents: (gone: readonly MessageView[]) => void) {
  useEffect(
    () =>
      every(LOOKS_EVERY_MS, () => {
        const { session, layers, flash, picked, selection, editing, reply } = body.now()
        const isBegun = Boolean(flash ?? picked ?? selection ?? editing ?? reply)
        const isBusy = isBegun || layers.size > 0 || topModal.get() !== null
        if (!isBusy && (body.list.current?.offset() ?? 0) <= READS_AFTER) keepParents(session.letGoOldest())
      }),
    [body, keepParents],
  )
}
