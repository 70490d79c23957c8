// What the server does by itself, and at once when its clock is moved.
import type { Database } from './database'
import type { Disk } from './disk'
import type { Live } from './live'

export function startJobs({ own }: Database, channels: Live, disk: Disk, everyMs: number) {
  /** Files whose last use is gone leave the disk before their rows are forgotten. */
  async function bury() {
    const dead = await own(query => query('select file from app.dead_files where due <= app.now() limit 1000'))
    if (!dead.length) return
    const names: string[] = dead.map(({ file }) => file)
    await Promise.all(names.map(disk.remove))
    await own(query => query('delete from app.dead_files where file = any ($1)', [names]))
  }

  async function tick() {
    await own(query => query('select app.tick()'))
    await channels.flush()
    await bury()
  }

  let running: Promise<void> | undefined
  const timer = setInterval(() => {
    running ??= tick()
      .catch(error => console.error('A tick failed:', error))
      .finally(() => {
        running = undefined
      })
  }, everyMs)

  return {
    /** Moves the server's clock forward; what falls due has happened when this returns. */
    async advance(ms: number) {
      await own(query => query("update app.clock set shift = shift + $1 * interval '1 ms'", [ms]))
      await running
      await tick()
    },
    async stop() {
      clearInterval(timer)
      await running
    },
  }
}
