import { errorText, isNetworkError, wasCancelled } from '@/lib/errors/errors'
import { createLinkGate } from '@/lib/messenger/link-gate'
import { type Clock, createAlarms } from '@/lib/timers'

type Host = {
  isActive(): boolean
  hasRows(): boolean
  /** What to say when the error has no words for people. */
  fallback(): string
  show(connecting: boolean, error: string | null): void
  retry(): void
}

/** Decides what a person sees of failing refreshes, and when to try again. */
export function createLinkWatch(host: Host, { now, later, random }: Clock) {
  const gate = createLinkGate()
  const alarms = createAlarms(later)
  let issue: { text: string; network: boolean } | null = null

  function look() {
    alarms.stop('look')
    const { connecting, offline, changesAt } = gate.view(now())
    // Over a list that is shown, a bad connection is no news.
    const tell = offline && issue && !(issue.network && host.hasRows())
    host.show(connecting, tell ? issue!.text : null)
    if (changesAt !== undefined) alarms.set('look', changesAt - now(), look)
  }

  return {
    ok() {
      gate.ok()
      issue = null
      alarms.stop('retry')
      look()
    },
    /** Answers whether it counts: in the background requests fail for reasons of their own. */
    failed(error: unknown, askedAt: number, wasActive: boolean): boolean {
      const counts = wasActive && host.isActive() && !wasCancelled(error)
      if (counts) {
        gate.fail(askedAt, now())
        issue = { text: errorText(error, host.fallback()), network: isNetworkError(error) }
      }
      if (host.isActive()) alarms.set('retry', gate.retryIn(random), host.retry)
      look()
      return counts
    },
    failing: () => gate.streak() > 0,
    stopRetry: () => alarms.stop('retry'),
    close: alarms.stopAll,
  }
}
