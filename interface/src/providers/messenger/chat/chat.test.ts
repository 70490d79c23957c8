// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createScriptedServer, type ScriptedServer } from '@/lib/messenger/scripted/server'
import { type OpenedChat, type Page, startPage } from './testing'

/**
 * Mocks are moved above the imports, so what they use must be hoisted with them.
 */
const sounds = vi.hoisted(() => ({ playSent: vi.fn(), playReceived: vi.fn() }))
vi.mock('@/lib/sounds', () => sounds)

let server: ScriptedServer
let page: Page

// Storage is emptied and the fake clock set before the page starts, so no test sees what another
// left behind.
beforeEach(async () => {
  localStorage.clear()
  vi.useFakeTimers()
  vi.clearAllMocks()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  server = createScriptedServer()
  server.addPerson('ann', 'Ann')
  server.addPerson('bob', 'Bob')
  server.addChat({ id: 'c', members: ['ann', 'bob'] })
  page = await startPage(server, 'ann')
})
afterEach(() => vi.useRealTimers())

/**
 * Moves the fake clock and lets promises settle on the way, which a plain jump of the clock
 * wouldn't.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
/**
 * One's own new message reads 'Hello sent', one without a status just 'b0'.
 */
const texts = ({ now }: Pick<OpenedChat, 'now'>) =>
  now().messages.map(({ body, status }) => (status ? `${body} ${status}` : body))
const write = (count: number) => {
  for (let i = 0; i < count; i++) server.write('c', 'bob', `b${i}`)
}

it('shows the history, then what arrives, and marks it as read', async () => {
  write(3)
  const chat = page.open('c')
  expect(chat.now().loading).toBe(true)
  await pass(10)
  expect([texts(chat), chat.now().loading, chat.now().hasOlder]).toEqual([['b0', 'b1', 'b2'], false, false])
  await chat.send('Hello')
  server.write('c', 'bob', 'Hi')
  await pass(10)
  expect(texts(chat)).toEqual(['b0', 'b1', 'b2', 'Hello sent', 'Hi'])
  // Bob's three messages from the history make no sound; only 'Hi' does.
  expect(sounds.playReceived).toHaveBeenCalledTimes(1)
})
