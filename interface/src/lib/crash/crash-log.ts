import { storage } from '@/lib/storage/storage'
import { buildLine, cleanAddresses, messageOf, stackOf } from './crash-text'

const KEY = 'velmo.crash-log'
const KEPT = 5

export type CrashRecord = {
  at: string
  where: string
  message: string
  stack?: string
  route?: string
  fatal?: boolean
  platform: 'web'
  build: string
}

let route: string | undefined
let installed = false

/** Remembers where the person is, for the records to come. */
export function noteRoute(path: string) {
  route = cleanAddresses(path)
}

export function readCrashes(): CrashRecord[] {
  const stored = storage.getJson<unknown>(KEY, [])
  return Array.isArray(stored) ? stored : []
}

/** Never throws: it runs where something has already gone wrong. */
export function recordCrash(error: unknown, where: string, fatal?: boolean): CrashRecord | null {
  try {
    const stack = cleanAddresses(stackOf(error)).slice(0, 4000)
    const record: CrashRecord = {
      at: new Date().toISOString(),
      where,
      message: cleanAddresses(messageOf(error)).slice(0, 500),
      ...(stack && { stack }),
      ...(route !== undefined && { route }),
      ...(fatal !== undefined && { fatal }),
      platform: 'web',
      build: buildLine(),
    }
    storage.setJson(KEY, [record, ...readCrashes()].slice(0, KEPT))
    console.error(
      `[crash] ${where}${fatal ? ' (fatal)' : ''} ${route ?? ''} ${record.build}: ${record.message}`,
    )
    return record
  } catch {
    return null
  }
}

export function installCrashLog() {
  if (installed || typeof window === 'undefined') return
  installed = true
  window.addEventListener('error', event => {
    // Only says that something was measured again in the next picture, as long lists do.
    if (event.message?.startsWith('ResizeObserver loop')) return
    // A picture or script that failed to load has neither: its element reports that itself.
    if (event.error || event.message) recordCrash(event.error ?? event.message, 'global')
  })
  window.addEventListener('unhandledrejection', event => recordCrash(event.reason, 'promise'))
}

installCrashLog()
