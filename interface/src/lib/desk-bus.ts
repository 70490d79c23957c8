/** `search`: into the search field. `story`: add one. */
export type DeskSignal = 'search' | 'story'

function createBus<T>() {
  const listeners = new Set<(value: T) => void>()
  return {
    /** Answers whether anybody listens: nothing is kept for those who come later. */
    send(value: T): boolean {
      for (const listener of [...listeners]) listener(value)
      return listeners.size > 0
    },
    on(listener: (value: T) => void): () => void {
      const own = (value: T) => listener(value)
      listeners.add(own)
      return () => void listeners.delete(own)
    },
  }
}

// The bar across the top of a wide window is not part of the chats tab, but its search is.
const signals = createBus<DeskSignal>()
const queries = createBus<string>()

export const sendDeskSignal = signals.send
export const onDeskSignal = signals.on
export const sendDeskQuery = queries.send
export const onDeskQuery = queries.on
