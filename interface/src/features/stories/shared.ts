import { onAccountLeft } from '@/lib/messenger/account-scope'
import { createStore } from '@/lib/store'

// What the parts of the chat list have in common.

/** Whether the row of stories is wanted under the bar. */
export const drawerOpen = createStore(false)

/** A story of mine is on its way. */
export const publishing = createStore(false)

onAccountLeft(() => {
  drawerOpen.set(false)
  publishing.set(false)
})
