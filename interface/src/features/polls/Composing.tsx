import { useState } from 'react'
import type { PollDraft } from '@/lib/messenger/areas/polls'
import { createStore, useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { lazySheet } from '@/ui/kit/lazy-view'

const PollComposer = lazySheet(async () => (await import('./PollComposer')).PollComposer)

/** What creates the poll that is being written; null: none is. */
export const composingIn = perChat(() => createStore<((draft: PollDraft) => Promise<void>) | null>(null))

export function Composing() {
  const composing = composingIn(useBody())
  const create = useStore(composing)
  const [met, meet] = useState(false)
  if (create && !met) meet(true)
  return (
    met && (
      <PollComposer
        visible={create !== null}
        onCreate={async draft => create?.(draft)}
        onClose={() => composing.set(null)}
      />
    )
  )
}
