import { appActive } from '@/lib/app-active'
import { passedSince } from '@/lib/timers'

const FRESH_MS = 70_000

let okAt = 0
let troubleAt = 0

/** What the live connection says of its heartbeats. "sent" comes before each "ok" and means nothing yet. */
export function noteHeartbeat(status: string) {
  if (status === 'ok') okAt = Date.now()
  else if (status !== 'sent') troubleAt = Date.now()
}

appActive.subscribe(() => {
  if (!appActive.get()) troubleAt = Date.now()
})

/** Whether the live connection has just shown that it works: then nothing needs to be asked for again. */
export const realtimeHealthy = () => okAt > troubleAt && passedSince(okAt) < FRESH_MS
