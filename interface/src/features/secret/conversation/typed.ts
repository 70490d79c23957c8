import { askBeforeClosing } from '@/lib/page-guard'
import { createStore, useStore } from '@/lib/store'
import { secretState } from '../state'

type Typed = { words: string; by?: string }

/** What stands in the chats' fields. It is kept nowhere else, so it goes with the page, and with its chat. */
const typed = createStore<ReadonlyMap<string, Typed>>(new Map())

export function type(chat: string, change: (now: string) => string) {
  const next = new Map(typed.get())
  const { words: now, by } = next.get(chat) ?? { words: '', by: secretState.get().userId }
  const words = change(now)
  if (words) next.set(chat, { words, by })
  else next.delete(chat)
  typed.set(next)
}

export const useTyped = (chat: string) => useStore(typed, all => all.get(chat)?.words ?? '')

/** For whoever signs out. */
export function forgetTyped(userId: string) {
  for (const [chat, { by }] of typed.get()) if (by === userId) type(chat, () => '')
}

askBeforeClosing(() => [...typed.get().values()].some(({ words }) => words.trim()))

secretState.subscribe(() => {
  const { ready, userId, entries } = secretState.get()
  // The chats may be silent for a moment, or those of another account: what was written there waits for them.
  if (!ready) return
  const isOpen = (id: string) =>
    entries.some(entry => entry.id === id && entry.kind === 'here' && entry.chat.state === 'active')
  for (const [id, { by }] of typed.get()) if (by === userId && !isOpen(id)) type(id, () => '')
})
