import { createStore, type Store } from '@/lib/store'
import { storage } from './storage'

/**
 * A stored choice. `parse` gets whatever text lies under the key, or null, and must give a valid value;
 * nothing is written before somebody sets it.
 */
export function createSetting<T>(
  key: string,
  parse: (text: string | null) => T,
  format: (value: T) => string = String,
): Store<T> {
  const store = createStore(parse(storage.get(key)))
  return {
    ...store,
    set(next) {
      const text = format(next)
      storage.set(key, text)
      store.set(parse(text))
    },
  }
}
