/*
 * Keeps one handler for each channel and calls it on request; since answer is async, a missing
 * handler or one that throws reaches the caller as a rejected promise.
 */
import { EventEmitter } from 'node:events'

type Answer = (event: object, ...values: unknown[]) => unknown

/** Carries any channel, so it takes any event name. */
class IpcMain extends EventEmitter {
  readonly #handlers = new Map<string, Answer>()

  handle(channel: string, answer: Answer) {
    if (this.#handlers.has(channel)) throw new Error(`'${channel}' has a handler already`)
    this.#handlers.set(channel, answer)
  }

  async answer(channel: string, event: object, values: unknown[]) {
    const handler = this.#handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return handler(event, ...values)
  }
}

export const ipcMain = new IpcMain()
