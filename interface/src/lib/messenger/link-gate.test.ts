/*
 * Drives the gate with made-up times and fixed chance, so neither test has to wait.
 */
import { expect, it } from 'vitest'
import { createLinkGate } from './link-gate'

it('says nothing for two seconds, connecting for eight, then that it is offline', () => {
  const gate = createLinkGate()
  expect(gate.view(0)).toEqual({ failing: false, connecting: false, offline: false })
  gate.fail(1000, 1500)
  gate.fail(4000, 4500)
  // The streak is timed from 1000, when the first failed request began: connecting from 1000 +
  // 2000, offline from 1000 + 8000. The second failure doesn't move it.
  const looks = [1500, 3000, 9000].map(now => gate.view(now))
  expect(looks.map(({ connecting, offline, changesAt }) => [connecting, offline, changesAt])).toEqual([
    [false, false, 3000],
    [true, false, 9000],
    [true, true, undefined],
  ])
  gate.ok()
  expect(gate.view(20_000).failing).toBe(false)
})

it('waits longer after each failure, up to half a minute and a fifth', () => {
  const gate = createLinkGate()
  const waits = Array.from({ length: 8 }, () => {
    gate.fail(0, 0)
    return [gate.retryIn(() => 0), gate.retryIn(() => 1)]
  })
  // From the sixth failure on the last step stays; chance adds at most 30,000 * 0.2.
  expect(waits.map(([least]) => least)).toEqual([1000, 2000, 4000, 8000, 15_000, 30_000, 30_000, 30_000])
  expect([waits[0]![1], waits[7]![1]]).toEqual([1200, 36_000])
})
