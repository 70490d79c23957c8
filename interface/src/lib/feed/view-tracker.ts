const AGAIN_MS = 24 * 60 * 60 * 1000
const VISIBLE_MS = 2 * 60 * 1000
const MOST_VISIBLE = 60

export type ViewTracker = ReturnType<typeof createViewTracker>

/** Which posts are told to have been seen, and when. `send` gets no empty list. */
export function createViewTracker(send: (ids: string[]) => unknown, now = Date.now) {
  const sentAt = new Map<string, number>()
  const seenAt = new Map<string, number>()
  /** What stands there while nobody can see it; null: somebody can. */
  let unseen: readonly string[] | null = null

  function mark(ids: readonly string[]) {
    if (unseen) {
      unseen = [...unseen, ...ids]
      return
    }
    const at = now()
    const news = ids.filter(id => {
      seenAt.set(id, at)
      if (at - (sentAt.get(id) ?? Number.NEGATIVE_INFINITY) < AGAIN_MS) return false
      sentAt.set(id, at)
      return true
    })
    if (news.length) send(news)
  }

  return {
    mark,
    /** For lists that name all posts in view each time. */
    setVisible(ids: readonly string[]) {
      seenAt.clear()
      if (unseen) unseen = []
      mark(ids)
    },
    /** While the list is covered or its window hidden: what is marked meanwhile counts once it can be seen. */
    hold(on: boolean) {
      const waiting = unseen ?? []
      unseen = on ? waiting : null
      if (!on) mark(waiting)
    },
    reset() {
      sentAt.clear()
      seenAt.clear()
    },
    /** Those seen a short while ago. */
    visibleIds(): string[] {
      const at = now()
      for (const [id, seen] of seenAt) if (at - seen > VISIBLE_MS) seenAt.delete(id)
      return [...seenAt.keys()].slice(-MOST_VISIBLE)
    },
  }
}
