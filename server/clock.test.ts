/*
 * Runs the clock against a fake database whose time and delay change between one look and the
 * next.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { databaseClock } from './clock'
import type { Database } from './database'

test('a database that answers late turns no clock, and one that was moved does', async () => {
  let [moved, busyMs] = [0, 0]
  const own = async () => {
    const now = Date.now() + moved
    await pause(busyMs)
    return [{ now }]
  }
  const clock = await databaseClock({ own } as unknown as Database)
  const off = () => Math.abs(clock.now().getTime() - Date.now() - moved)
  busyMs = 400
  // The answer allows offsets from about -400 to 0, so 0 stays; taking the middle would be 200
  // off.
  await clock.look()
  expect(off()).toBeLessThan(50)
  ;[moved, busyMs] = [3_600_000, 0]
  await clock.look()
  expect(off()).toBeLessThan(50)
})
