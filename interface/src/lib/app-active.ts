import { createStore, useStore } from './store'

const visible = () => typeof document === 'undefined' || document.visibilityState === 'visible'

/** Whether the page can be seen; in the desktop app it always counts as seen. */
export const appActive = createStore(visible())

if (typeof document !== 'undefined')
  document.addEventListener('visibilitychange', () => appActive.set(visible()))

export const useAppActive = () => useStore(appActive)
