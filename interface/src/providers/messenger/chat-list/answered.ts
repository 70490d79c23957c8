import { createStore } from '@/lib/store'

/** Grows with each list of chats that the backend gives: by then all works again. */
export const listsAnswered = createStore(0)
