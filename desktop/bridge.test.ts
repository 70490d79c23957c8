/*
 * Drives `createBridge` with an event emitter in place of the host's messages. `tell` plays the
 * shell speaking to the page, `sent` collects what leaves the page, and `opened` holds the paths
 * that would be loaded from scratch.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { createBridge } from './bridge'

function openBridge() {
  const sent: unknown[][] = []
  const shell = new EventEmitter()
  // The emitter's own `on` stays in use. `send` and `invoke` write to the same list, so one
  // comparison covers the order of both.
  const messages = Object.assign(shell, {
    send: (...message: unknown[]) => void sent.push(message),
    invoke: async (...message: unknown[]) => void sent.push(message),
  })
  const opened: string[] = []
  const bridge = createBridge(messages as never, path => opened.push(path))
  return { bridge, sent, opened, tell: (channel: string, value: unknown) => shell.emit(channel, {}, value) }
}

test('watchers hear each new state once, and a broken one stops nobody', () => {
  const { bridge, tell } = openBridge()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: string[] = []
  bridge.onWindowState(() => {
    throw new Error('broken')
  })
  const cancel = bridge.onWindowState(state => heard.push(state))
  // Only two of these are news: `shown` is the state at the start, the second `hidden` is a
  // repeat, and `gone` is no known state.
  for (const state of ['shown', 'hidden', 'hidden', 'gone', 'background']) tell('velmo:window-state', state)
  cancel()
  tell('velmo:window-state', 'shown')
  expect([heard, bridge.windowState()]).toEqual([['hidden', 'background'], 'shown'])
  expect(log).toHaveBeenCalledWith('velmo:window-state', expect.any(Error))
  log.mockRestore()
})

test('a path goes to the newest subscriber, or is loaded when there is none', () => {
  const { bridge, opened, tell } = openBridge()
  const heard: string[] = []
  tell('velmo:open-path', '/u/early')
  const cancelOld = bridge.onOpenPath(() => heard.push('old'))
  const cancel = bridge.onOpenPath(path => heard.push(path))
  cancelOld()
  // Something that isn't a function must not push out the current subscriber, and what it gets
  // back must still be callable.
  bridge.onOpenPath('no function' as never)()
  // The last three fail `isAppPath`, so they are dropped and not loaded either.
  for (const path of ['/u/anna', '/u/anna/', '/settings', 'https://evil.example'])
    tell('velmo:open-path', path)
  cancel()
  tell('velmo:open-path', '/c/late')
  expect([heard, opened]).toEqual([['/u/anna'], ['/u/early', '/c/late']])
})

test('only plain values of the right kind leave the page', () => {
  const { bridge, sent } = openBridge()
  const wrong = (value: unknown) => value as never
  // -3 is raised to 0, NaN and `many` become 0, and 7.9 loses its fraction.
  for (const count of [-3, Number.NaN, 'many', 7.9]) bridge.setUnread(wrong(count))
  bridge.setInCall(wrong('yes'))
  bridge.setContentProtection(wrong(1))
  bridge.resetNetwork('x'.repeat(60))
  bridge.secretKey.set('name', wrong(5))
  expect(sent).toEqual([
    ['velmo:unread', 0],
    ['velmo:unread', 0],
    ['velmo:unread', 0],
    ['velmo:unread', 7],
    ['velmo:in-call', false],
    ['velmo:content-protection', false],
    ['velmo:reset-network', 'x'.repeat(40)],
    ['velmo:secret-key-set', 'name', '5'],
  ])
})
