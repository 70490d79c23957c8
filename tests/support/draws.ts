import type { BrowserContext, Page } from 'playwright-core'

declare global {
  interface Window {
    /** The chats whose rows were drawn since somebody last looked. */
    drawnRows: string[]
  }
}

type Fiber = {
  tag: number
  flags: number
  child: Fiber | null
  sibling: Fiber | null
  alternate: Fiber | null
  memoizedProps: { item?: { id?: string }; onPeek?: unknown } | null
}

/** Counts, as React's own profiler does, which rows of the chat list a page draws. Call it before the page opens. */
export const countDrawnRows = (context: BrowserContext) =>
  context.addInitScript(() => {
    window.drawnRows = []
    const isFunction = 0
    const worked = 1
    const look = (next: Fiber, before: Fiber | null) => {
      const { item, onPeek } = next.memoizedProps ?? {}
      const drawn = !before || (next !== before && next.flags & worked)
      if (drawn && next.tag === isFunction && item?.id && onPeek) window.drawnRows.push(item.id)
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
