import { later } from '@/lib/timers'
import type { Asked, Told } from './file-worker'
import { SecretError } from './protocol'
import { openFile, type SealedFile, sealFile } from './sealed-file'

// 20 MB take a third of a second or more, during which the page would take no key stroke.

type Bytes = Uint8Array<ArrayBuffer>
type Job = Asked extends infer Each ? (Each extends { id: number } ? Omit<Each, 'id'> : never) : never

const SILENT_MS = 60_000
/** Sooner done here than handed over. */
const SMALL = 256 * 1024

let worker: Worker | null = null
let jobs = 0

/** Null: this page has no worker, or it has failed. */
async function aside(job: Job): Promise<Told | null> {
  if (typeof Worker === 'undefined') return null
  worker ??= new Worker(new URL('./file-worker.ts', import.meta.url), { type: 'module' })
  const asked = worker
  const id = ++jobs
  const over = new AbortController()
  return new Promise<Told | null>(done => {
    const fail = () => {
      asked.terminate()
      if (worker === asked) worker = null
      done(null)
    }
    const hear = ({ data }: MessageEvent<Told>) => {
      if (data.id === id) done(data)
    }
    asked.addEventListener('message', hear, { signal: over.signal })
    asked.addEventListener('error', fail, { signal: over.signal })
    over.signal.addEventListener('abort', later(SILENT_MS, fail))
    asked.postMessage({ id, ...job })
  }).finally(() => over.abort())
}

export async function sealAside(plain: Bytes): Promise<SealedFile> {
  const told = plain.length > SMALL ? await aside({ seal: plain }) : null
  return told?.sealed ?? sealFile(plain)
}

/** Throws a `SecretError` for what was changed. */
export async function openAside(data: Bytes, key: string, nonce: string): Promise<Bytes> {
  const told = data.length > SMALL ? await aside({ open: data, key, nonce }) : null
  if (told && !told.opened) throw new SecretError('forged')
  return told?.opened ?? openFile(data, key, nonce)
}
