// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Fate, ScriptedRequest } from '@/lib/messenger/scripted/link'
import { createScriptedServer } from '@/lib/messenger/scripted/server'
import { type OpenedChat, type Page, startPage } from './testing'

vi.mock('@/lib/sounds', () => ({ playSent() {}, playReceived() {} }))

beforeEach(() => {
  localStorage.clear()
  vi.useFakeTimers()
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.stubGlobal('alert', () => {})
})
afterEach(() => {
  vi.useRealTimers()
})

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** The same numbers for the same seed. */
function randomOf(seed: number) {
  let state = seed
  return (below: number) => {
    state = (Math.imul(state, 1103515245) + 12345) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

type Side = { name: string; page: Page; chat: OpenedChat; away: [from: number, to: number][] }

/** Two people write to each other over a line that stalls, loses, repeats and overtakes itself. */
async function writeToEachOther(seed: number, steps: number) {
  const random = randomOf(seed)
  const one = <T>(list: readonly T[]): T | undefined => list[random(list.length)]
  const server = createScriptedServer()
  for (const name of ['ann', 'bob']) server.addPerson(name, name)
  server.addChat({ id: 'c', members: ['ann', 'bob'] })
  const sides: Side[] = []
  for (const name of ['ann', 'bob']) {
    const page = await startPage(server, name)
    sides.push({ name, page, chat: page.open('c'), away: [] })
  }
  await pass(100)

  let cut = false
  const delay = () => (random(4) ? random(200) : random(6000))
  server.link.fateOf = (): Fate => {
    const lost = random(10) ? undefined : random(2) ? ('there' as const) : ('back' as const)
    return { there: delay(), back: delay(), lost: cut && random(3) ? 'there' : lost }
  }
  server.link.arrivalsOf = () => (cut || !random(8) ? [] : random(8) ? [delay()] : [delay(), delay()])

  let written = 0
  const quietly = (answer: Promise<unknown>) => void answer.catch(() => {})
  const ownOf = ({ chat }: Side) =>
    one(
      chat
        .now()
        .messages.filter(({ mine, status }) => mine && status === 'sent')
        .slice(-30),
    )
  const acts: ((side: Side) => void)[] = [
    ({ name, chat }) => quietly(chat.send(`${name} ${written++}`)),
    ({ name, chat }) => quietly(chat.send(`${name} ${written++}`)),
    side => {
      const message = ownOf(side)
      if (message) quietly(side.chat.edit(message.id, `${message.body}!`))
    },
    side => {
      const message = ownOf(side)
      if (message && !random(3)) quietly(side.chat.remove(message.id))
    },
    ({ chat }) => {
      const message = one(chat.now().messages.slice(-20))
      if (message?.status !== 'pending' && message?.status !== 'failed' && message)
        quietly(chat.toggleReaction(message.id, one(['👍', '❤️'])!))
    },
  ]
  for (let step = 0; step < steps; step++) {
    acts[random(acts.length)]!(sides[random(2)]!)
    await pass(random(600))
    if (!random(300)) cut = !cut
    if (!cut && !random(200)) server.resync()
  }

  // Quiet.
  cut = false
  server.link.fateOf = () => ({})
  server.link.arrivalsOf = () => [0]
  await pass(60_000)
  window.dispatchEvent(new Event('online'))
  await pass(10_000)
  for (const { chat } of sides) {
    for (const { id, status } of chat.now().messages) if (status === 'failed') quietly(chat.retry(id))
    await pass(1000)
  }
  await pass(60_000)
  return { server, sides, written }
}

it('shows both of them what the server has, each message once and in its order', async () => {
  const seed = Number(process.env.SEED ?? 1)
  const start = performance.now()
  const { server, sides, written } = await writeToEachOther(seed, Number(process.env.STEPS ?? 1000))
  for (const { name, chat } of sides) {
    chat.reloadMessages()
    await pass(1000)
    while (chat.now().hasOlder) await Promise.all([chat.loadOlder(), pass(100)])
    const summary = (list: readonly { id: string; body: string; status?: string }[]) =>
      list.map(
        ({ id, body, status }) =>
          `${id} ${body} ${status === 'pending' || status === 'failed' ? status : ''}`,
      )
    expect(summary(chat.now().messages), `seed ${seed}, ${name}`).toEqual(
      summary(server.messagesOf('c', name)),
    )
  }
  if (process.env.STEPS) console.info('ok', seed)
}, 900_000)
