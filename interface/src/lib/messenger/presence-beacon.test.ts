/*
 * Drives the beacon against a hand-operated server: a call is logged in `heard` when it starts and
 * stays pending until `answer` ends the oldest one, so the tests decide which opening or closing
 * finishes first.
 */
import { expect, it } from 'vitest'
import { createPresenceBeacon } from './presence-beacon'

/**
 * A zero timeout runs after the queued promise callbacks, so the beacon has reacted when this
 * resolves.
 */
const settle = () => new Promise(done => setTimeout(done))

/** Calls that end when the test says so, also by failing. */
function server() {
  const heard: string[] = []
  const waiting: ((failed?: boolean) => void)[] = []
  const call = (name: string) => () => {
    heard.push(name)
    return new Promise<void>((done, fail) => waiting.push(failed => (failed ? fail(new Error()) : done())))
  }
  return {
    heard,
    open: call('open'),
    close: call('close'),
    async answer(failed?: boolean) {
      waiting.shift()?.(failed)
      await settle()
    },
  }
}

it('closes at once, and once more after an opening that was under way', async () => {
  const { heard, open, close, answer } = server()
  const beacon = createPresenceBeacon()
  void beacon.open('a', open)
  void beacon.close('a', close)
  void beacon.close('a', close)
  await settle()
  expect(heard).toEqual(['open', 'close'])
  // A failed opening counts as ended too, and the close kept in `again` goes out a second time.
  await answer(true)
  expect(heard).toEqual(['open', 'close', 'close'])
})

it('opens only when the closings asked before have ended, and not when closed again meanwhile', async () => {
  const { heard, open, close, answer } = server()
  const beacon = createPresenceBeacon()
  void beacon.close('a', close)
  void beacon.open('a', open)
  void beacon.open('b', open)
  await settle()
  // This opening is that of 'b', whose line is separate; 'a' still waits for its closing.
  expect(heard).toEqual(['close', 'open'])
  void beacon.close('a', close)
  await answer()
  await answer()
  await answer()
  expect(heard).toEqual(['close', 'open', 'close'])
  void beacon.open('a', open)
  await settle()
  expect(heard.at(-1)).toBe('open')
})
