const MOST = 500

/** Messages whose sound has played by itself, the oldest first. */
const played = new Set<string>()

export const wasAutoplayed = (messageId: string) => played.has(messageId)

/** False: it has been said before. */
export function markAutoplayed(messageId: string): boolean {
  if (played.has(messageId)) return false
  played.add(messageId)
  if (played.size > MOST) played.delete(played.values().next().value!)
  return true
}
