import type { BrowserContext, Page } from 'playwright-core'

declare global {
  interface Window {
    /** The chats and messages that were drawn since somebody last looked. */
    drawnRows: string[]
  }
}

type Fiber = {
  tag: number
  flags: number
  child: Fiber | null
  sibling: Fiber | null
  return: Fiber | null
  alternate: Fiber | null
  memoizedProps: {
    item?: { id?: string }
    onPeek?: unknown
    message?: { id: string }
    onReact?: unknown
  } | null
}

/**
 * Counts, as React's own profiler does, which rows of the chat list and which messages a page draws. Call it before the
 * page opens.
 */
export const countDrawnRows = (context: BrowserContext) =>
  context.addInitScript(() => {
    window.drawnRows = []
    const isFunction = 0
    const isMemo = 14
    const worked = 1
    const look = (next: Fiber, before: Fiber | null) => {
      const { item, onPeek, message, onReact } = next.memoizedProps ?? {}
      const drawn = !before || (next !== before && next.flags & worked)
      // A bubble hands all it has on to its parts.
      const isBubble = Boolean(onReact) && next.return?.tag === isMemo
      const id = (Boolean(onPeek) && item?.id) || (isBubble && message?.id)
      if (drawn && next.tag === isFunction && id) window.drawnRows.push(id)
      if (next.child === before?.child) return
      for (let child = next.child; child; child = child.sibling) look(child, child.alternate)
    }
    const hook = {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: (_: number, { current }: { current: Fiber }) => look(current, current.alternate),
      onCommitFiberUnmount() {},
      onPostCommitFiberRoot() {},
    }
    Object.assign(window, { __REACT_DEVTOOLS_GLOBAL_HOOK__: hook })
  })

/** Since the last call. */
export const takeDrawnRows = (page: Page) => page.evaluate(() => window.drawnRows.splice(0))
