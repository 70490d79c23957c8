import { isNetworkError } from '@/lib/errors/errors'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ConversationKind, ConversationRow } from '@/lib/messenger/records/conversation'

type Wish = { kind: ConversationKind; title: string }

/**
 * Makes a group or channel, and never two of them. When the answer gets lost nobody knows whether it was made: then the
 * list of chats tells, at once if it can and else before the next try. `known`: the chats before the first try.
 */
export function createOnce(api: MessengerApi, known: () => readonly ConversationRow[]) {
  let lost: (Wish & { before: ReadonlySet<string> }) | null = null

  async function find(): Promise<string | null> {
    if (!lost) return null
    const { kind, title, before } = lost
    const made = (await api.listConversations()).find(
      each => each.kind === kind && each.title === title && !before.has(each.id),
    )
    // Of that title there may be one that somebody else has just made.
    const view = made && (await api.getConversation(made.id, { strict: true }))
    if (view?.myRole !== 'owner') return null
    lost = null
    return view.id
  }

  return async (wish: Wish, create: () => Promise<string>): Promise<string> => {
    const earlier = await find()
    if (earlier) return earlier
    const before = lost?.before ?? new Set(known().map(({ id }) => id))
    lost = null
    try {
      return await create()
    } catch (error) {
      if (!isNetworkError(error)) throw error
      lost = { ...wish, before }
      const made = await find().catch(() => null)
      if (made) return made
      throw error
    }
  }
}
