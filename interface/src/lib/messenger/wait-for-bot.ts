import { type Clock, pageClock } from '@/lib/timers'

type Patience = {
  every?: number
  within?: number
  /** False once nobody wants the answer any more. */
  alive?: () => boolean
  clock?: Clock
}

/** A bot answers when it likes: asks until there is something, or until the time is over, which gives null. */
export async function waitForBot<T>(
  ask: () => Promise<T | null>,
  { every = 300, within = 8000, alive = () => true, clock = pageClock }: Patience = {},
): Promise<T | null> {
  const end = clock.now() + within
  while (alive()) {
    const answer = await ask()
    if (answer !== null) return alive() ? answer : null
    if (clock.now() + every > end) break
    await new Promise<void>(done => clock.later(every, done))
  }
  return null
}
