import { createStore, useStore } from '@/lib/store'

const selecting = createStore(false)

/** While the person selects chats, the tab bar makes room for what can be done with them. */
export const setSelectMode = selecting.set
export const useSelectMode = () => useStore(selecting)
