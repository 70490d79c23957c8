import { holdPage } from '@/lib/page-guard'
import { every } from '@/lib/timers'

type Options = {
  headers: Record<string, string>
  /** From 0 to 1. */
  onProgress?: (fraction: number) => void
  signal?: AbortSignal
}

/** A dead line tells nobody: after such a silence the bytes count as lost. */
const SILENCE_MS = 90_000

/**
 * Puts bytes to an address and tells how far it is, which `fetch` can't. Status 0: no answer came, or the caller
 * stopped it.
 */
export function putBytes(address: string, bytes: Blob, { headers, onProgress, signal }: Options) {
  return new Promise<{ status: number; text: string }>(done => {
    if (signal?.aborted) return done({ status: 0, text: '' })
    const sending = new XMLHttpRequest()
    const stop = () => sending.abort()
    sending.open('PUT', address)
    for (const [name, value] of Object.entries(headers)) sending.setRequestHeader(name, value)
    let heardAt = performance.now()
    const letPageGo = holdPage()
    const endWatch = every(SILENCE_MS / 10, () => {
      if (performance.now() - heardAt > SILENCE_MS) stop()
    })
    sending.upload.onprogress = ({ loaded, total }) => {
      heardAt = performance.now()
      if (total > 0) onProgress?.(loaded / total)
    }
    sending.onloadend = () => {
      endWatch()
      letPageGo()
      signal?.removeEventListener('abort', stop)
      done({ status: sending.status, text: sending.responseText })
    }
    signal?.addEventListener('abort', stop)
    sending.send(bytes)
  })
}
