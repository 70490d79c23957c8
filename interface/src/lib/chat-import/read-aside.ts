/*
 * Runs the export reader in a worker and offers its methods to the page as if it were local. Each
 * call gets a number and waits in a map until the reply with that number settles its promise.
 * Where there are no workers, the reader runs on the calling thread.
 */
import { createExportReader, type ExportReader } from './export-reader'
import type { PickedExport } from './pick'
import type { Asked, Told } from './reader-worker'

export type ReaderAside = ExportReader & { close(): void }

type Waiting = { done: (answer: unknown) => void; fail: (error: Error) => void }

/** Reads an export beside the page, until it is closed. */
export function readAside(picked: PickedExport): ReaderAside {
  if (typeof Worker === 'undefined') return { ...createExportReader(picked), close() {} }
  const worker = new Worker(new URL('./reader-worker.ts', import.meta.url), { type: 'module' })
  const waiting = new Map<number, Waiting>()
  let asked = 0
  let broken: Error | null = null

  // A terminated worker answers nothing, so those still waiting are failed here, or they would
  // hang for ever.
  function end(reason: string) {
    broken = new Error(reason)
    worker.terminate()
    for (const { fail } of waiting.values()) fail(broken)
    waiting.clear()
  }
  worker.onmessage = ({ data: { id, answer, failure } }: MessageEvent<Told>) => {
    const asker = waiting.get(id)
    waiting.delete(id)
    if (failure === undefined) asker?.done(answer)
    else asker?.fail(Object.assign(new Error(failure.message), { code: failure.code }))
  }
  // Out of memory, for one.
  worker.onerror = () => end('import_too_big')
  const tell = (message: Asked) => worker.postMessage(message)
  // Has to go first: the worker makes its reader from this message.
  tell({ picked })

  const ask =
    (name: keyof ExportReader) =>
    (...args: unknown[]) =>
      new Promise<never>((done, fail) => {
        // After the end no reply can come, so a late call fails at once.
        if (broken) return fail(broken)
        const id = ++asked
        waiting.set(id, { done: done as Waiting['done'], fail })
        tell({ id, name, args })
      })
  return {
    open: ask('open'),
    choose: ask('choose'),
    plan: ask('plan'),
    rows: ask('rows'),
    photo: ask('photo'),
    close: () => end('aborted'),
  }
}
