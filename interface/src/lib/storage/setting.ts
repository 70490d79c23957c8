import { createStore, type Store } from '@/lib/store'
import { onStoredElsewhere, storage } from './storage'

type Options = {
  /** What is chosen in one tab holds in the others at once. */
  shared?: boolean
}

/**
 * A stored choice. `parse` gets whatever text lies under the key, or null, and must give a valid value;
 * nothing is written before somebody sets it.
 */
export function createSetting<T>(
  key: string,
  parse: (text: string | null) => T,
  format: (value: T) => string = String,
  { shared = false }: Options = {},
): Store<T> {
  const store = createStore(parse(storage.get(key)))
  if (shared) onStoredElsewhere(key, () => store.set(parse(storage.get(key))))
  return {
    ...store,
    set(next) {
      const text = format(next)
      storage.set(key, text)
      store.set(parse(text))
    },
  }
}
