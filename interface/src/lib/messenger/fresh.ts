import { isDraft } from './ids'
import type { MessageView } from './records/message'

/** As long as a message counts as new: one that is scrolled to later just stands there. */
const FRESH_MS = 1000

/** Tells which messages came while the chat was open, each once: they are the ones that make an entrance. */
export function createFresh() {
  const seen = new Set<string>()
  let fresh = new Set<string>()
  let since = 0
  return {
    /**
     * Call it with each new list; it answers what others have just written. `readsOn`: what follows the known ones is as
     * old as they are.
     */
    see(messages: readonly MessageView[], readsOn = false): MessageView[] {
      // Older pages come before all that is known, and the first page before anything is.
      const known = messages.findIndex(({ id }) => seen.has(id))
      const came = known < 0 || readsOn ? [] : messages.slice(known).filter(({ id }) => !seen.has(id))
      for (const { id } of messages) seen.add(id)
      // My own made theirs as drafts.
      fresh = new Set(came.filter(({ id, mine }) => !mine || isDraft(id)).map(({ id }) => id))
      since = Date.now()
      return came.filter(({ mine, system, imported }) => !mine && !system && !imported)
    },
    take: (id: string) => fresh.delete(id) && Date.now() - since < FRESH_MS,
  }
}
