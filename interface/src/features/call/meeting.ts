type Ring = { id: string; conversationId: string; group: boolean | null }
type Held = { conversationId: string; id: string | null; isRinging: boolean }

/**
 * What becomes of a call that rings while I am in another one. `miss`: the caller hears that I don't answer.
 * `wait`: nobody can say yet. `join`: two people have rung each other, and theirs is the call that lives.
 */
export type Meeting = 'ring' | 'dismiss' | 'miss' | 'wait' | 'join'

export function meet(ring: Ring, held: Held | null): Meeting {
  if (!held) return 'ring'
  if (ring.group) return 'dismiss'
  if (ring.conversationId !== held.conversationId) return 'miss'
  const [theirs, mine] = [ring.id.toLowerCase(), held.id?.toLowerCase()]
  if (theirs === mine) return 'dismiss'
  // Both sides compare the same two ids.
  if (held.isRinging) return mine === undefined ? 'wait' : theirs < mine ? 'join' : 'dismiss'
  // They have lost the call and ring anew.
  return mine === undefined ? 'dismiss' : 'ring'
}
