// What the server does by itself, and at once when its clock is moved.
import { type Database, isBusy } from './database'
import type { Disk } from './disk'
import type { Live } from './live'
import { isSqlError } from './refusal'

/** `stopping`: what it waits for then doesn't count as failed. */
export type Job = (stopping: AbortSignal) => Promise<void>

/** `slow`: those that wait for others, so that nothing else waits for them. */
export function startJobs(
  { own }: Database,
  lookAtClock: () => Promise<void>,
  channels: Live,
  disk: Disk,
  everyMs: number,
  grants: boolean,
  slow: readonly Job[],
) {
  /** Files whose last use is gone leave the disk before their rows are forgotten. */
  async function bury() {
    const dead = await own(query =>
      query('select file from app.dead_files where due <= app.now() limit 1000'),
    )
    if (!dead.length) return
    const names: string[] = dead.map(({ file }) => file)
    await Promise.all(names.map(disk.remove))
    await own(query => query('delete from app.dead_files where file = any ($1)', [names]))
  }

  /** What was written for now, each in a transaction of its own: one that fails takes no other with it. */
  async function sendDue() {
    const resting = new Set()
    for (const { id, person } of await own(query => query('select * from app.due()'))) {
      if (resting.has(person)) continue
      await own(query => query('select app.send_due($1)', [id])).catch(error => {
        const isHurried = isSqlError(error) && error.code === 'VE030'
        // It goes out at the next tick, or later: the person's next one would pass by it.
        if (isHurried || !isSqlError(error) || isBusy(error)) resting.add(person)
        if (!isHurried) console.error('What was due was not sent:', error)
      })
    }
  }

  async function tick() {
    await lookAtClock()
    await own(query => query('select app.tick()'))
    await sendDue()
    if (grants) await own(query => query('select app.grant_admissions(), app.grant_badges()'))
    await channels.flush()
    await bury()
  }

  const end = new AbortController()
  const running = new Map<Job, Promise<void>>()
  function run(job: Job) {
    if (running.has(job)) return
    const done = job(end.signal)
      .catch(error => console.error('A tick failed:', error))
      .finally(() => running.delete(job))
    running.set(job, done)
  }
  const timer = setInterval(() => {
    for (const job of [tick, ...slow]) run(job)
  }, everyMs)

  return {
    /** Moves the server's clock forward; what falls due has happened when this returns. */
    async advance(ms: number) {
      await own(query => query("update app.clock set shift = shift + $1 * interval '1 ms'", [ms]))
      await Promise.all(running.values())
      await tick()
      // The timer's turn, if it came meanwhile: twice at once, a job does its work twice.
      await Promise.all(running.values())
      for (const job of slow) run(job)
      await Promise.all(running.values())
      await channels.flush()
    },
    async stop() {
      clearInterval(timer)
      end.abort()
      await Promise.all(running.values())
    },
  }
}
