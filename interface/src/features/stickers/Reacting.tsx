import { useEffect, useState } from 'react'
import { createStore, useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { ReactionPicker } from './entry'

/** The message for which a reaction is being chosen. */
export const reactingIn = perChat(() => createStore<string | null>(null))

export function Reacting() {
  const body = useBody()
  const reacting = reactingIn(body)
  const id = useStore(reacting)
  const isOpen = id !== null
  const [opened, setOpened] = useState(false)
  if (isOpen && !opened) setOpened(true)
  useEffect(
    () => (isOpen ? body.open('reactions', () => reacting.set(null)) : undefined),
    [body, reacting, isOpen],
  )
  if (!opened) return null
  return (
    <ReactionPicker
      visible={isOpen}
      onClose={() => reacting.set(null)}
      onPick={({ emoji, sticker }) => {
        reacting.set(null)
        if (id) body.actions.onReact?.(id, emoji, sticker ?? null)
      }}
    />
  )
}
