import type { ru } from './ru'

/** Every text of the interface. All languages hold the keys of the Russian module, in its order. */
export type UiDictionary = typeof ru
