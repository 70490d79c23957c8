import { createStore, useStore } from '@/lib/store'

/** Whether the call's names and controls show; over a picture they go after a while. */
const chrome = createStore(true)

export const setCallChromeShown = chrome.set
export const useCallChromeShown = () => useStore(chrome)
