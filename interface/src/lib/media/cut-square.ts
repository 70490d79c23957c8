import { onAccountLeft } from '@/lib/messenger/account-scope'
import { createStore } from '@/lib/store'

type Asked = { uri: string; done: (uri: string | null) => void }

/** Whoever wants a photo cut; the page's photo editor answers. */
export const cutAsked = createStore<Asked | null>(null)

onAccountLeft(() => cutAsked.get()?.done(null))

/** The square that the person chose of a photo, at an address to be revoked. Null: they thought better of it. */
export function cutSquare(uri: string): Promise<string | null> {
  cutAsked.get()?.done(null)
  return new Promise(answer => {
    const done = (cut: string | null) => {
      cutAsked.set(null)
      answer(cut)
    }
    cutAsked.set({ uri, done })
  })
}
