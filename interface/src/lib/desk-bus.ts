import { onAccountLeft } from './messenger/account-scope'
import { createStore, useStore } from './store'

/** `search`: into the search field. `story`: add one. */
export type DeskSignal = 'search' | 'story'

// The bar across the top of a wide window is not part of the chats tab, but its search is.
const listeners = new Set<(signal: DeskSignal) => void>()

/** Answers whether anybody listens: nothing is kept for those who come later. */
export function sendDeskSignal(signal: DeskSignal): boolean {
  for (const listener of [...listeners]) listener(signal)
  return listeners.size > 0
}

export function onDeskSignal(listener: (signal: DeskSignal) => void): () => void {
  const own = (signal: DeskSignal) => listener(signal)
  listeners.add(own)
  return () => void listeners.delete(own)
}

const query = createStore('')
onAccountLeft(() => query.set(''))

/** What the chats are searched for. The bar's field and the list's own take turns, so they share the text. */
export const useDeskQuery = () => useStore(query)
export const sendDeskQuery = query.set
