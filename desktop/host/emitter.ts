import { EventEmitter } from 'node:events'

/** Refuses events that the stand-in never sends, so that the shell can't wait for one in vain. */
export class Emitter extends EventEmitter {
  readonly #known: Set<string | symbol>

  constructor(events: readonly string[]) {
    super()
    this.#known = new Set(events)
  }

  override on(name: string | symbol, listener: (...values: never[]) => void) {
    if (!this.#known.has(name)) throw new Error(`The stand-in never sends '${String(name)}'`)
    return super.on(name, listener as never)
  }

  override once(name: string | symbol, listener: (...values: never[]) => void) {
    if (!this.#known.has(name)) throw new Error(`The stand-in never sends '${String(name)}'`)
    return super.once(name, listener as never)
  }
}

/** An event object; the answer to `emit` says whether a listener prevented the default. */
export function createEvent<T extends object>(details = {} as T) {
  const event = {
    ...details,
    defaultPrevented: false,
    preventDefault() {
      event.defaultPrevented = true
    },
  }
  return event
}
