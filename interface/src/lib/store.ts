import { useSyncExternalStore } from 'react'

export type Readable<T> = {
  get(): T
  /** The answer ends the subscription. */
  subscribe(listener: () => void): () => void
}

export type Store<T> = Readable<T> & { set(next: T): void }

/** A value that lives as long as the page. Setting the same value tells nobody. */
export function createStore<T>(initial: T): Store<T> {
  let value = initial
  const listeners = new Set<() => void>()
  return {
    get: () => value,
    set(next) {
      if (Object.is(next, value)) return
      value = next
      for (const listener of [...listeners]) listener()
    },
    subscribe(listener) {
      // A wrapper of its own, so that one function subscribed twice is told twice and ended once.
      const own = () => listener()
      listeners.add(own)
      return () => void listeners.delete(own)
    },
  }
}

/** Waits for a value that passes. */
export function until<T>(store: Readable<T>, passes: (value: T) => boolean): Promise<void> {
  return new Promise(done => {
    let stop = () => {}
    const look = () => {
      if (!passes(store.get())) return
      stop()
      done()
    }
    stop = store.subscribe(look)
    look()
  })
}

/** The store's value, or what `pick` takes of it; `pick` must give the same object for the same value. */
export function useStore<T>(store: Readable<T>): T
export function useStore<T, P>(store: Readable<T>, pick: (value: T) => P): P
export function useStore<T, P>(store: Readable<T>, pick?: (value: T) => P) {
  const read = () => (pick ? pick(store.get()) : store.get())
  return useSyncExternalStore(store.subscribe, read, read)
}
