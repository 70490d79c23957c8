/*
 * Opens the reaction picker for whichever message is put into the chat's `reactingIn` store, and
 * closes it when the store goes back to null.
 */
import { useEffect, useState } from 'react'
import type { MessageView } from '@/lib/messenger/records/message'
import { createStore, useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { useCloseWhenGone } from '@/ui/chat/useCloseWhenGone'
import { ReactionPicker } from './entry'

/** The message for which a reaction is being chosen. */
export const reactingIn = perChat(() => createStore<MessageView | null>(null))

export function Reacting() {
  const body = useBody()
  const reacting = reactingIn(body)
  const message = useStore(reacting)
  const isOpen = message !== null
  const [opened, setOpened] = useState(false)
  // Mounts the picker at the first message and keeps it mounted, so later closings only change
  // `visible`.
  if (isOpen && !opened) setOpened(true)
  // While open it is registered as the layer 'reactions', with a way to close it from outside.
  // What `body.open` returns serves as the cleanup.
  useEffect(
    () => (isOpen ? body.open('reactions', () => reacting.set(null)) : undefined),
    [body, reacting, isOpen],
  )
  useCloseWhenGone([message], () => reacting.set(null))
  if (!opened) return null
  return (
    <ReactionPicker
      visible={isOpen}
      onClose={() => reacting.set(null)}
      onPick={({ emoji, sticker }) => {
        // `message` was read in this render, so emptying the store first doesn't lose it.
        reacting.set(null)
        if (message) body.actions.onReact?.(message.id, emoji, sticker ?? null)
      }}
    />
  )
}
