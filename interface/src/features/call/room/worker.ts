import { isE2EESupported } from 'livekit-client'
import { request } from '@/lib/net/request'
import { later } from '@/lib/timers'

/** The media library's own script, which encrypts beside the page. The build puts it there. */
export const E2EE_WORKER_URL = '/call-encryption.js'

const ERROR_WITHIN_MS = 400

const starts = () =>
  new Promise<boolean>(done => {
    const worker = new Worker(E2EE_WORKER_URL)
    const end = (works: boolean) => {
      worker.terminate()
      done(works)
    }
    worker.onerror = () => end(false)
    later(ERROR_WITHIN_MS, () => end(true))
  })

/** Where the script is missing, media would go out unsealed while both sides think otherwise. */
export async function canEncryptCalls(): Promise<boolean> {
  try {
    if (!isE2EESupported() || typeof Worker === 'undefined') return false
    const { ok, headers } = await request(E2EE_WORKER_URL, { cache: 'no-store' })
    return ok && /javascript|ecmascript/i.test(headers.get('content-type') ?? '') && (await starts())
  } catch {
    return false
  }
}
