import { isNetworkError } from '@/lib/errors/errors'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ConversationKind, ConversationRow } from '@/lib/messenger/records/conversation'

type Wish = { kind: ConversationKind; title: string }
type Chats = readonly Pick<ConversationRow, 'id'>[]

/** The last wish of which nobody knows whether it came true; it outlives its form. `before`: the chats there were. */
const lostWishes = new WeakMap<MessengerApi, Wish & { before: ReadonlySet<string> }>()

const idsOf = (chats: Chats | null) => (chats ?? []).map(({ id }) => id)

/**
 * For one form: makes a group or channel, and never two of them. When the answer gets lost nobody knows whether it was
 * made: then the list of chats tells, at once if it can and else before the next try. `known`: the chats that the person
 * sees; null while there is no list.
 */
export function createOnce(api: MessengerApi, known: () => Chats | null) {
  // Whoever saw in the list what an earlier form had made, and makes another, wants two.
  const seen = idsOf(known())
  let tried = false

  async function find(): Promise<string | null> {
    const lost = lostWishes.get(api)
    if (!lost) return null
    const { kind, title, before } = lost
    const made = (await api.listConversations()).find(
      each => each.kind === kind && each.title === title && !before.has(each.id),
    )
    // Of that title there may be one that somebody else has just made.
    const view = made && (await api.getConversation(made.id, { strict: true }))
    if (view?.myRole !== 'owner') return null
    lostWishes.delete(api)
    return view.id
  }

  /** What is left of an earlier form counts only for the same wish. */
  function takeOver({ kind, title }: Wish) {
    const lost = lostWishes.get(api)
    if (tried || !lost) return
    if (lost.kind !== kind || lost.title !== title) lostWishes.delete(api)
    else lostWishes.set(api, { ...lost, before: new Set([...lost.before, ...seen]) })
  }

  return async (wish: Wish, create: () => Promise<string>): Promise<string> => {
    takeOver(wish)
    tried = true
    const earlier = await find()
    if (earlier) return earlier
    const before = lostWishes.get(api)?.before ?? new Set(idsOf(known() ?? (await api.listConversations())))
    lostWishes.delete(api)
    try {
      return await create()
    } catch (error) {
      if (!isNetworkError(error)) throw error
      lostWishes.set(api, { ...wish, before })
      const made = await find().catch(() => null)
      if (made) return made
      throw error
    }
  }
}
