/**
 * What the backend can do. All is taken to be there; the first request that is refused for a missing part switches
 * it off until the page is loaded anew.
 */
export const flags = {
  srvColumns: true,
  stickerReactions: true,
  topicColumn: true,
  suggestColumn: true,
  lifetimeColumns: true,
  hideMessages: true,
  quoteColumn: true,
  stickerSound: true,
  conversationDecor: true,
  translateColumn: true,
  commentReactions: true,
  commentQuote: true,
  scheduledMessages: true,
  colorEffects: true,
  importColumns: true,
  clientMessageIds: true,
  botColumns: true,
  pollStates: true,
  storedPreviews: true,
  reactionCounts: true,
  membership: true,
}

export type Flag = keyof typeof flags

/** For tests: as after a reload. */
export function restoreFlags() {
  for (const flag of Object.keys(flags) as Flag[]) flags[flag] = true
}
