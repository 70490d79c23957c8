import { askBeforeClosing } from '@/lib/page-guard'
import { createStore, useStore } from '@/lib/store'
import { secretState } from '../state'

/** What stands in the chats' fields. It is kept nowhere else, so it goes with the page, and with its chat. */
const typed = createStore<ReadonlyMap<string, string>>(new Map())

export function type(chat: string, change: (now: string) => string) {
  const next = new Map(typed.get())
  const words = change(next.get(chat) ?? '')
  if (words) next.set(chat, words)
  else next.delete(chat)
  typed.set(next)
}

export const useTyped = (chat: string) => useStore(typed, all => all.get(chat) ?? '')

askBeforeClosing(() => [...typed.get().values()].some(words => words.trim()))

secretState.subscribe(() => {
  const { failed, entries } = secretState.get()
  // They may be silent for a moment, and are still there.
  if (failed) return
  const isOpen = (id: string) =>
    entries.some(entry => entry.id === id && entry.kind === 'here' && entry.chat.state === 'active')
  for (const chat of typed.get().keys()) if (!isOpen(chat)) type(chat, () => '')
})
