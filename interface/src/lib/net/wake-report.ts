/*
 * Measures one return to the page at a time, in `open`, and hands the report to the sink.
 * `measureWake` starts it, then the starts and ends of requests fill in the first times seen;
 * without an open measurement they do nothing. The first successful list of conversations finishes
 * it a second later.
 */
import { config } from '@/lib/config'
import { later } from '@/lib/timers'

/** How fast the page got going again after a time away. Times in ms from the return, null for what didn't happen. */
export type WakeReport = {
  platform: 'web'
  version: string
  away_s: number
  first_ms: number | null
  ok_ms: number | null
  list_ms: number | null
  refresh_ms: number | null
  fails: number
}

type Measurement = {
  startedAt: number
  awayMs: number
  firstAt?: number
  answeredAt?: number
  listAt?: number
  refreshAt?: number
  refreshMs?: number
  fails: number
}

const REPORT_MS = 1000

let open: Measurement | null = null
let sink: ((report: WakeReport) => void) | null = null

export function setWakeSink(send: (report: WakeReport) => void) {
  sink = send
}

/** The person is back. The next list of chats ends the measurement. */
export function measureWake(awayMs: number) {
  // Replaces a measurement still waiting for its list, which then goes unreported.
  open = { startedAt: Date.now(), awayMs, fails: 0 }
}

export function wakeRequestStart(refresh: boolean) {
  if (!open) return
  open.firstAt ??= Date.now()
  if (refresh) open.refreshAt ??= Date.now()
}

export function wakeRequestEnd(address: string, ok: boolean, refresh: boolean) {
  if (!open) return
  const now = Date.now()
  // A duration from the refresh's own start, taken whether it succeeded or not: begun at 1200 and
  // ended at 1500 gives 300.
  if (refresh && open.refreshAt) open.refreshMs ??= now - open.refreshAt
  if (!ok) {
    open.fails += 1
    return
  }
  open.answeredAt ??= now
  if (open.listAt || !address.includes('/rpc/list_conversations')) return
  open.listAt = now
  const measured = open
  later(REPORT_MS, () => {
    // Requests that ended within the second are still counted in `measured`; a newer measurement
    // begun meanwhile stays open.
    if (open === measured) open = null
    sink?.(reportOf(measured))
  })
}

function reportOf({
  startedAt,
  awayMs,
  firstAt,
  answeredAt,
  listAt,
  refreshMs,
  fails,
}: Measurement): WakeReport {
  const since = (time?: number) => (time === undefined ? null : Math.max(0, Math.round(time - startedAt)))
  return {
    platform: 'web',
    version: `${config.buildStamp}/embedded`.slice(0, 40),
    away_s: Math.round(awayMs / 1000),
    first_ms: since(firstAt),
    ok_ms: since(answeredAt),
    list_ms: since(listAt),
    refresh_ms: refreshMs === undefined ? null : Math.round(refreshMs),
    fails,
  }
}
