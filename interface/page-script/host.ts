/** What the app's own web view on a phone would give its pages. */
const native = (window as { velmoHost?: { postMessage(text: string): void } }).velmoHost

export const isNative = native !== undefined
export const isFramed = !isNative && window.parent !== window

/** Tells whoever shows the page. A page that stands alone tells nobody. */
export function send(eventType: string, eventData: unknown = null) {
  const text = JSON.stringify({ eventType, eventData })
  if (native) native.postMessage(text)
  else if (isFramed) window.parent.postMessage(text, '*')
}

export type Handler = (...values: never[]) => void

/** The functions that the page has put on each event. */
export function createEvents(receiver: () => unknown) {
  const handlers = new Map<string, Handler[]>()
  return {
    on(name: string, handler: Handler) {
      handlers.set(name, [...(handlers.get(name) ?? []), handler])
    },
    off(name: string, handler: Handler) {
      const left = [...(handlers.get(name) ?? [])]
      const at = left.indexOf(handler)
      if (at >= 0) left.splice(at, 1)
      handlers.set(name, left)
    },
    fire(name: string, ...values: unknown[]) {
      for (const handler of handlers.get(name) ?? [])
        try {
          handler.apply(receiver(), values as never[])
        } catch (error) {
          // The other handlers still run, and the page's console shows the error.
          setTimeout(() => {
            throw error
          })
        }
    },
  }
}

export type Events = ReturnType<typeof createEvents>
