import type { BrowserContext, Page } from 'playwright-core'

declare global {
  interface Window {
    /** What was drawn since somebody last looked; chats in the list and messages with their id. */
    drawn: { id?: string; at: Element }[]
  }
}

type Fiber = {
  tag: number
  flags: number
  child: Fiber | null
  sibling: Fiber | null
  return: Fiber | null
  alternate: Fiber | null
  stateNode: unknown
  memoizedProps: {
    item?: { id?: string }
    onPeek?: unknown
    message?: { id: string }
    onReact?: unknown
  } | null
}

/** Notes, as React's own profiler does, which components a page draws. Call it before the page opens. */
export const countDraws = (context: BrowserContext) =>
  context.addInitScript(() => {
    window.drawn = []
    const isFunction = 0
    const functions = [isFunction, 11, 15]
    const element = 5
    const isMemo = 14
    const worked = 1
    const elementOf = (fiber: Fiber): Element | null => {
      for (let each: Fiber | null = fiber; each; each = each.child)
        if (each.tag === element) return each.stateNode as Element
      return null
    }
    const idOf = (fiber: Fiber) => {
      if (fiber.tag !== isFunction) return undefined
      const { item, onPeek, message, onReact } = fiber.memoizedProps ?? {}
      if (onPeek) return item?.id
      // A bubble hands all it has on to its parts.
      return onReact && fiber.return?.tag === isMemo ? message?.id : undefined
    }
    const look = (next: Fiber, before: Fiber | null) => {
      const drawn = functions.includes(next.tag) && (!before || (next !== before && next.flags & worked))
      const at = drawn && elementOf(next)
      if (at) window.drawn.push({ id: idOf(next), at })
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

/** Until nothing more is drawn. */
export const drawsRest = (page: Page) =>
  page.evaluate(async () => {
    // What arrived is read out, and drawn away again after five seconds.
    const readOut = () => document.querySelector('[role=status][class*=_unseen_]')?.textContent
    for (let known = -1; known !== window.drawn.length || readOut(); ) {
      known = window.drawn.length
      await new Promise(done => setTimeout(done, 1000))
      // A busy page may not have come to draw in that time.
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    }
  })

/** The chats of the list and the messages that were drawn since the last call. */
export const takeDrawnRows = (page: Page) =>
  page.evaluate(() => window.drawn.splice(0).flatMap(({ id }) => id ?? []))

/** The beginnings of what was drawn since the last call, inside what the selector finds and elsewhere. */
export const takeDraws = (page: Page, selector: string) =>
  page.evaluate(selector => {
    const drawn = { inside: [] as string[], elsewhere: [] as string[] }
    for (const { at } of window.drawn.splice(0))
      drawn[at.closest(selector) ? 'inside' : 'elsewhere'].push(at.outerHTML.slice(0, 200))
    return drawn
  }, selector)
