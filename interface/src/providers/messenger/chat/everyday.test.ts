// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createScriptedServer } from '@/lib/messenger/scripted/server'
import { type Disk, type OpenedChat, type Page, pass, startPage } from './testing'

// A long run: RUNS=200 npx vitest run --project unit everyday. One of them again: SEED=7 RUNS=1 …

vi.mock('@/lib/sounds', () => ({ playSent() {}, playReceived() {} }))

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.stubGlobal('alert', () => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.doUnmock('@/lib/storage/storage')
})

/** The same numbers for the same seed. */
function randomOf(seed: number) {
  let state = seed * 2_654_435_761
  return (below: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

const CHATS = ['dm', 'group']
const OLD = 420

type Device = { name: string; person: string; disk: Disk; page: Page | null; open: Map<string, OpenedChat> }
type Written = { text: string; chatId: string; device: Device; deleted: boolean }

async function liveThrough(seed: number, steps: number) {
  const random = randomOf(seed)
  const one = <T>(list: readonly T[]): T | undefined => list[random(list.length)]
  const server = createScriptedServer()
  for (const person of ['ann', 'bob', 'eve']) server.addPerson(person, person)
  server.addChat({ id: 'dm', members: ['ann', 'bob'] })
  server.addChat({ id: 'group', members: ['ann', 'bob', 'eve'] })
  for (const chatId of CHATS)
    for (let i = 0; i < OLD; i++) server.write(chatId, i % 3 ? 'bob' : 'ann', `old ${i}`)

  const written: Written[] = []
  const quietly = (answer: Promise<unknown>) => void answer.catch(() => {})

  async function start(device: Device) {
    device.page = await startPage(server, device.person, device.disk)
  }
  function leaveChats(device: Device) {
    for (const chat of device.open.values()) chat.close()
    device.open.clear()
  }
  function end(device: Device) {
    device.page?.end()
    leaveChats(device)
    device.page = null
  }
  const openChat = (device: Device, chatId: string) => {
    const chat = device.open.get(chatId) ?? device.page!.open(chatId)
    device.open.set(chatId, chat)
    return chat
  }

  const devices: Device[] = []
  for (const [name, person] of [
    ['phone', 'ann'],
    ['laptop', 'ann'],
    ['tablet', 'bob'],
  ] as const) {
    const device: Device = { name, person, disk: new Map(), page: null, open: new Map() }
    await start(device)
    devices.push(device)
  }

  let cut = false
  const delay = () => (random(4) ? random(200) : random(8000))
  server.link.fateOf = () => ({
    there: delay(),
    back: delay(),
    lost: cut ? 'there' : random(10) ? undefined : random(2) ? 'there' : 'back',
  })
  server.link.arrivalsOf = () => (cut || !random(8) ? [] : random(8) ? [delay()] : [delay(), delay()])

  function write(device: Device) {
    const chatId = one(CHATS)!
    const text = `${device.name} ${written.length}`
    written.push({ text, chatId, device, deleted: false })
    quietly(openChat(device, chatId).send(text))
  }
  /** A message of one's own that nobody has deleted yet. */
  function ownOf(device: Device) {
    const chat = one([...device.open.values()])
    const own = chat
      ?.now()
      .messages.filter(({ mine, status, body }) => mine && status === 'sent' && !/^old/.test(body))
    const message = one(own ?? [])
    const known = written.find(({ text }) => message?.body.replace(/!*$/, '') === text)
    return chat && message && known && !known.deleted ? { chat, message, known } : null
  }

  const acts: [often: number, act: (device: Device) => void | Promise<void>][] = [
    [40, write],
    [8, device => void openChat(device, one(CHATS)!)],
    [
      8,
      device => {
        const [chatId, chat] = one([...device.open]) ?? []
        chat?.close()
        device.open.delete(chatId!)
      },
    ],
    [
      10,
      device => {
        const [chatId, chat] = one([...device.open]) ?? []
        const all = chatId ? server.messagesOf(chatId, device.person) : []
        chat?.jump(random(20) ? one(all)!.id : 'gone')
      },
    ],
    [10, device => one([...device.open.values()])?.jump(null)],
    [10, device => quietly(Promise.resolve(one([...device.open.values()])?.loadNewer()))],
    [8, device => quietly(Promise.resolve(one([...device.open.values()])?.loadOlder(true)))],
    [
      6,
      device => {
        const own = ownOf(device)
        if (own) quietly(own.chat.edit(own.message.id, `${own.message.body}!`))
      },
    ],
    [
      3,
      device => {
        const own = ownOf(device)
        if (!own) return
        own.known.deleted = true
        quietly(own.chat.remove(own.message.id))
      },
    ],
    [
      2,
      async device => {
        // To another account and back.
        device.page!.switchTo('eve')
        leaveChats(device)
        for (const key of [...device.disk.keys()]) if (key.startsWith('velmo.cache.')) device.disk.delete(key)
        await pass(random(20_000))
        device.page!.switchTo(device.person)
      },
    ],
    [3, end],
    [2, ({ page }) => page!.appActive.set(!page!.appActive.get())],
    [
      3,
      () => {
        cut = !cut
        if (!cut) window.dispatchEvent(new Event('online'))
      },
    ],
    [1, () => server.resync()],
  ]
  const sum = acts.reduce((sum, [often]) => sum + often, 0)
  for (let step = 0; step < steps; step++) {
    const device = one(devices)!
    if (!device.page) {
      if (random(3)) await pass(random(5000))
      else await start(device)
      continue
    }
    let turn = random(sum)
    const [, act] = acts.find(([often]) => {
      turn -= often
      return turn < 0
    })!
    await act(device)
    await pass(random(4) ? random(800) : random(20_000))
    if (!random(150)) await pass(random(90 * 60_000))
  }

  // Quiet.
  cut = false
  server.link.fateOf = () => ({})
  server.link.arrivalsOf = () => [0]
  for (const device of devices) {
    if (!device.page) await start(device)
    device.page!.appActive.set(true)
  }
  window.dispatchEvent(new Event('online'))
  await pass(180_000)
  return { server, devices, written, openChat }
}

const wordsOf = ({ body }: { body: string }) => body.replace(/!*$/, '')
const isSent = ({ status }: { status?: string }) => status !== 'failed' && status !== 'pending'

type Life = Awaited<ReturnType<typeof liveThrough>>

/** What the open chats show otherwise than the server has it. */
const holesOf = ({ server, devices }: Life) =>
  devices.flatMap(({ name, person, open }) =>
    [...open].flatMap(([chatId, chat]) => {
      const { messages, hasNewer } = chat.now()
      const shown = messages.filter(isSent)
      const all = server.messagesOf(chatId, person)
      const from = all.findIndex(({ id }) => id === shown[0]?.id)
      const expected = all.slice(from, hasNewer ? from + shown.length : undefined)
      const bodies = (list: { body: string }[]) => list.map(({ body }) => body)
      const without = (list: string[], others: string[]) => list.filter(text => !others.includes(text))
      const [here, there] = [bodies(shown), bodies(expected)]
      if (from >= 0 && here.join() === there.join()) return []
      const where = `${name}, ${chatId}${hasNewer ? ' around an old message' : ''}`
      return `${where}: missing ${without(there, here)}; too much ${without(here, there)}`
    }),
  )

/** Texts that are lost, doubled or in another order. */
const lossesOf = ({ server, devices, written }: Life) =>
  CHATS.flatMap(chatId => {
    const all = server.messagesOf(chatId, 'bob').map(wordsOf)
    return devices.flatMap(device => {
      const own = written.filter(each => each.chatId === chatId && each.device === device)
      const waiting = device.open
        .get(chatId)!
        .now()
        .messages.filter(message => !isSent(message))
      const lost = own.flatMap(({ text, deleted }) => {
        const there = all.filter(each => each === text).length
        const here = waiting.filter(({ body }) => body === text)
        const isRight = there + here.length === 1 && here.every(({ status }) => status === 'failed')
        return deleted || isRight ? [] : `${text}: ${there} there, ${here.map(({ status }) => status)} here`
      })
      const typed = own.map(({ text }) => text).filter(text => all.includes(text))
      const sent = all.filter(text => typed.includes(text))
      return sent.join() === typed.join() ? lost : [...lost, `${device.name}, ${chatId}: sent as ${sent}`]
    })
  })

const first = Number(process.env.SEED ?? 1)
const seeds = Array.from({ length: Number(process.env.RUNS ?? 3) }, (_, i) => first + i)

it.each(seeds)(
  'loses, doubles and hides nothing, whatever one does: SEED=%i',
  async seed => {
    const life = await liveThrough(seed, Number(process.env.STEPS ?? 150))
    expect(holesOf(life)).toEqual([])
    for (const device of life.devices) for (const chatId of CHATS) life.openChat(device, chatId).jump(null)
    await pass(20_000)
    expect([...holesOf(life), ...lossesOf(life)]).toEqual([])
  },
  120_000,
)
