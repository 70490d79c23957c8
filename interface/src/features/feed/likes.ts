import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'

type Wish = { on: boolean; end: Promise<boolean> }

const wishes = new Map<string, Wish>()
onAccountLeft(() => wishes.clear())

/**
 * Gives a post one's heart or takes it back. Side by side, "on" and "off" could arrive the other way round; so calls
 * for one post go out one after another, and of what was wished meanwhile only the last counts. `agreed` hears what the
 * server has each time, the answer what it has in the end.
 */
export function wishLike(
  api: MessengerApi,
  id: string,
  on: boolean,
  agreed: (on: boolean) => void,
): Promise<boolean> {
  const running = wishes.get(id)
  if (running) {
    running.on = on
    return running.end
  }
  const stillMine = accountScope(api)
  const wish: Wish = { on, end: Promise.resolve(on) }
  async function settle() {
    /** Null: the last call may or may not have arrived. */
    let has: boolean | null = !on
    while (has !== wish.on && stillMine()) {
      const next: boolean = wish.on
      try {
        await api.feedReact(id, next)
        has = next
        agreed(next)
      } catch (error) {
        if (wish.on === next) throw error
        has = null
      }
    }
    return wish.on
  }
  wishes.set(id, wish)
  wish.end = settle().finally(() => {
    if (wishes.get(id) === wish) wishes.delete(id)
  })
  return wish.end
}
