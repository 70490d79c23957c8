import { config } from '@/lib/config'

type Counter = ((...call: unknown[]) => void) & { queue?: unknown[][]; since?: number }
type Page = typeof globalThis & { velmoCounter?: Counter }

/** The outside script takes over what was queued before it came. */
function openCounter(page: Page, script: string, id: string): Counter {
  if (page.velmoCounter) return page.velmoCounter
  const queue: unknown[][] = []
  const counter: Counter = Object.assign((...call: unknown[]) => void queue.push(call), {
    queue,
    since: Date.now(),
  })
  page.velmoCounter = counter
  const element = document.createElement('script')
  element.async = true
  element.src = script
  document.head.append(element)
  const off = { recordsSession: false, clickMap: false, trackLinks: false, trackHash: false }
  counter(id, 'init', { deferViews: true, ...off })
  return counter
}

/** Counts a new account, on the interface's own host and only in a build that names a counter. */
export function reportSignup() {
  const { counterUrl, counterId, appHost } = config
  if (!counterUrl || globalThis.location?.hostname !== appHost) return
  try {
    const counter = openCounter(globalThis, counterUrl, counterId)
    counter(counterId, 'view', `https://${appHost}/signup`, { title: 'Velmo — регистрация' })
    counter(counterId, 'goal', 'signup')
  } catch {}
}
