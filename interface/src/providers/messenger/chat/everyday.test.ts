// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CHATS, type Life, liveThrough, openChat, wordsOf } from './everyday-life'
import { pass } from './testing'

// RUNS=200 lives through more of them; SEED=7 RUNS=1 through that one alone.
const first = Number(process.env.SEED ?? 1)
/**
 * With the defaults these are seeds 1 and 2; SEED=7 RUNS=3 gives 7, 8 and 9.
 */
const seeds = Array.from({ length: Number(process.env.RUNS ?? 2) }, (_, i) => first + i)
const steps = Number(process.env.STEPS ?? 100)

const HOUR_MS = 3_600_000

vi.mock('@/lib/sounds', () => ({ playSent() {}, playReceived() {} }))

// Hours go by in the story, so the clock is a fake one. Warnings and errors are expected on a bad
// line and are kept out of the output.
beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.stubGlobal('alert', () => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.doUnmock('@/lib/storage/storage')
})

/**
 * What came from the server may have no status and counts as sent.
 */
const isSent = ({ status }: { status?: string }) => status !== 'failed' && status !== 'pending'
const without = (list: string[], others: string[]) => list.filter(text => !others.includes(text))

/** What the open chats show otherwise than the server has it. */
const holesOf = ({ server, devices }: Life) =>
  devices.flatMap(({ name, person, open }) =>
    [...open].flatMap(([chatId, chat]) => {
      const { messages, hasNewer } = chat.now()
      const shown = messages.filter(isSent)
      const all = server.messagesOf(chatId, person)
      const from = all.findIndex(({ id }) => id === shown[0]?.id)
      // With 500 messages on the server and the first shown at index 400, all up to the end are
      // expected. If the chat says there are newer ones and shows 60, only those from 400 to 459
      // are.
      const expected = all.slice(from, hasNewer ? from + shown.length : undefined)
      const [here, there] = [shown, expected].map(list => list.map(({ body }) => body)) as [
        string[],
        string[],
      ]
      // An empty list, or a first message the server doesn't have, gives -1 and is reported too.
      // Joining the texts compares their order as well.
      if (from >= 0 && here.join() === there.join()) return []
      const where = `${name}, ${chatId}${hasNewer ? ' around an old message' : ''}`
      return `${where}: missing ${without(there, here)}; too much ${without(here, there)}`
    }),
  )

/** Texts that are lost, doubled or in another order. */
const lossesOf = ({ server, devices, written }: Life) =>
  CHATS.flatMap(chatId => {
    const messages = server.messagesOf(chatId, 'bob')
    const all = messages.map(wordsOf)
    return devices.flatMap(device => {
      // The chat must be open on every device by now, since the unsent ones are read from there.
      const own = written.filter(each => each.chatId === chatId && each.device === device)
      const waiting = device.open
        .get(chatId)!
        .now()
        .messages.filter(message => !isSent(message))
      const lost = own.flatMap(({ text, deleted }) => {
        const there = all.filter(each => each === text).length
        const here = waiting.filter(({ body }) => body === text)
        // A text must exist exactly once: on the server, or here as failed. One still pending
        // after the quiet time counts as lost.
        const isRight = there + here.length === 1 && here.every(({ status }) => status === 'failed')
        return deleted || isRight ? [] : `${text}: ${there} there, ${here.map(({ status }) => status)} here`
      })
      // The next start sends none that has waited for an hour, but it may still have been on the line.
      const isOld = (text: string, at: number) =>
        Date.parse(messages[all.indexOf(text)]!.createdAt) - at > HOUR_MS
      // Typed keeps the order of writing and sent the server's order, so the two differ when a
      // text overtook another.
      const typed = own.flatMap(({ text, at }) => (all.includes(text) && !isOld(text, at) ? text : []))
      const sent = all.filter(text => typed.includes(text))
      return sent.join() === typed.join() ? lost : [...lost, `${device.name}, ${chatId}: sent as ${sent}`]
    })
  })

it.each(seeds)('loses, doubles and hides nothing, whatever one does: SEED=%i', async seed => {
  const life = await liveThrough(seed, steps)
  // Looked at first as the chats were left, perhaps around an old message, and then again after
  // all have gone to the latest.
  expect(holesOf(life)).toEqual([])
  for (const device of life.devices) for (const chatId of CHATS) openChat(device, chatId).jump(null)
  await pass(20_000)
  expect([...holesOf(life), ...lossesOf(life)]).toEqual([])
})
