/*
 * Plays a browser download over fetch, writing the body straight into the save path while
 * listeners hear 'updated' and finally 'done'. The order is begin, setSavePath, receive: begin
 * leaves an open response behind, and receive consumes it and opens whatever path is set by then.
 * After a break, resume asks only for the bytes that are still missing, counted by what was
 * already written.
 */
import { mkdir, open, rm } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { createEvent, Emitter } from './emitter'
import { route } from './options'

type State = 'progressing' | 'interrupted' | 'completed' | 'cancelled'

/** A download as the real host makes it: written straight into the path it is given, and resumable. */
export class DownloadItem extends Emitter {
  #state: State = 'progressing'
  #answer: Response | null = null
  #name = ''
  #path = ''
  #received = 0
  #total = 0
  #resumable = false
  readonly #abort = new AbortController()

  constructor(readonly address: string) {
    super(['updated', 'done'])
  }

  getURL = () => this.address
  getFilename = () => this.#name
  getSavePath = () => this.#path
  setSavePath(path: string) {
    this.#path = path
  }
  getReceivedBytes = () => this.#received
  getTotalBytes = () => this.#total
  getState = () => this.#state
  canResume = () => this.#state === 'interrupted' && this.#resumable

  /** Asks for the file, so that its name and size are known. */
  async begin() {
    const { headers } = await this.#ask()
    this.#total = Number(headers.get('content-length') ?? 0)
    this.#resumable = headers.get('accept-ranges') === 'bytes'
    const named = /filename="([^"]*)"/.exec(headers.get('content-disposition') ?? '')
    this.#name = named?.[1] ?? decodeURIComponent(basename(new URL(this.address).pathname))
  }

  async #ask() {
    // With 70000 bytes written this asks for 'bytes=70000-', the first one missing; a fresh start
    // sends no range.
    const headers = this.#received > 0 ? { range: `bytes=${this.#received}-` } : undefined
    this.#answer = await fetch(route(this.address), { headers, signal: this.#abort.signal })
    return this.#answer
  }

  async receive() {
    try {
      await mkdir(dirname(this.#path), { recursive: true })
      const { ok, body } = this.#answer ?? (await this.#ask())
      this.#answer = null
      if (!ok) {
        this.#end('interrupted')
        return
      }
      const file = await open(this.#path, this.#received ? 'a' : 'w')
      try {
        for await (const data of body as unknown as AsyncIterable<Uint8Array>) {
          await file.write(data)
          this.#received += data.length
          this.emit('updated', createEvent(), 'progressing')
        }
      } finally {
        await file.close()
      }
      this.#end('completed')
    } catch {
      if (this.#state === 'cancelled') {
        await rm(this.#path, { force: true })
        return
      }
      this.#state = 'interrupted'
      // A resumable break sends only 'updated', which leaves the item open for resume; otherwise
      // the break is final and 'done' follows.
      if (this.#resumable) this.emit('updated', createEvent(), 'interrupted')
      else this.#end('interrupted')
    }
  }

  resume() {
    this.#state = 'progressing'
    this.#answer = null
    this.receive()
  }

  cancel() {
    if (this.#state === 'completed' || this.#state === 'cancelled') return
    // The state has to change before the abort, because the catch in receive reads it to tell a
    // cancellation from a broken line.
    this.#end('cancelled')
    this.#abort.abort()
  }

  #end(state: State) {
    this.#state = state
    this.emit('done', createEvent(), state)
  }
}
