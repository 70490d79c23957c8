/*
 * Reads a file's bytes into sheet pages in a worker of its own, which is ended once the promise
 * settles, or on the calling thread where workers don't exist.
 */
import type { SheetPage } from './cells'
import { readFile } from './read-file'
import type { Asked, Told } from './read-worker'

/** A large file takes seconds, during which the page would take no press. */
export function readAside(bytes: Uint8Array, name: string, locale?: string): Promise<SheetPage[]> {
  // Called inside `then`, so that what readFile throws becomes a rejection.
  if (typeof Worker === 'undefined') return Promise.resolve().then(() => readFile(bytes, name, locale))
  const worker = new Worker(new URL('./read-worker.ts', import.meta.url), { type: 'module' })
  return new Promise<SheetPage[]>((done, fail) => {
    worker.onmessage = ({ data: { pages, reason } }: MessageEvent<Told>) =>
      pages ? done(pages) : fail(new Error(reason))
    worker.onerror = () => fail(new Error('not-xlsx'))
    worker.postMessage({ bytes, name, locale } satisfies Asked)
  }).finally(() => worker.terminate())
}
