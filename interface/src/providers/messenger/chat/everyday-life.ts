/*
 * Plays random everyday use of the messenger against a scripted server, the same course for the
 * same seed. Each step picks a device and one of its habits, while the line delays, loses and
 * doubles what passes over it. Every text typed is written down with its device and time. In the
 * end the line is made perfect and the devices get time to recover, so that the returned server,
 * devices and texts can be compared.
 */
import { createScriptedServer } from '@/lib/messenger/scripted/server'
import { type Disk, type OpenedChat, type Page, pass, startPage } from './testing'

export const CHATS = ['dm', 'group']
const OLD_MESSAGES = 420

/**
 * Without a page the app is closed. The disk outlives the page and is handed to the next one.
 */
type Device = { name: string; person: string; disk: Disk; page: Page | null; open: Map<string, OpenedChat> }

/** A text that somebody typed on a device. */
type Written = { text: string; at: number; chatId: string; device: Device; deleted: boolean }

export type Life = Awaited<ReturnType<typeof liveThrough>>

/** Edits only add to a text. */
export const wordsOf = ({ body }: { body: string }) => body.replace(/!*$/, '')

/**
 * Requests are expected to fail on this line, and nobody waits for them: the next habit may begin
 * while one is still under way.
 */
const quietly = (answer?: Promise<unknown>) => void answer?.catch(() => {})

/** The same numbers for the same seed. */
function randomOf(seed: number) {
  let state = Math.imul(seed, 2_654_435_761)
  return (below: number) => {
    // The state stays an unsigned 32-bit number, so the quotient is below 1 and the result runs
    // from 0 to below - 1. A state of 2 ** 31 with below = 10 gives 5.
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

function leaveChats(device: Device) {
  for (const chat of device.open.values()) chat.close()
  device.open.clear()
}

/**
 * A chat that is open already is reused. Otherwise the device must have a page.
 */
export function openChat(device: Device, chatId: string): OpenedChat {
  const chat = device.open.get(chatId) ?? device.page!.open(chatId)
  device.open.set(chatId, chat)
  return chat
}

/** Ann with a phone and a laptop, and Bob, write to each other over a bad line and do whatever people do. */
export async function liveThrough(seed: number, steps: number) {
  const random = randomOf(seed)
  // An empty list gives undefined, but still uses up a random number.
  const one = <T>(list: Iterable<T>): T | undefined => [...list][random([...list].length)]
  const server = createScriptedServer()
  for (const person of ['ann', 'bob', 'eve']) server.addPerson(person, person)
  server.addChat({ id: 'dm', members: ['ann', 'bob'] })
  server.addChat({ id: 'group', members: ['ann', 'bob', 'eve'] })
  // Ann writes every third, 140 of the 420. None of them is in the list of typed texts, so they
  // are never edited or removed here.
  for (const chatId of CHATS)
    for (let i = 0; i < OLD_MESSAGES; i++) server.write(chatId, i % 3 ? 'bob' : 'ann', `old ${i}`)

  const written: Written[] = []
  let heard = 0
  const devices = Object.entries({ phone: 'ann', laptop: 'ann', tablet: 'bob' }).map(
    ([name, person]): Device => ({ name, person, disk: new Map(), page: null, open: new Map() }),
  )
  const start = async (device: Device) => {
    device.page = await startPage(server, device.person, device.disk)
  }

  let cut = false
  // Three in four take less than 200 ms, the others up to 8 seconds, so later requests can
  // overtake earlier ones.
  const delay = () => (random(4) ? random(200) : random(8000))
  // One in ten is lost: half of those on the way there, half on the way back, when the server has
  // already acted.
  const loss = () => (random(10) ? undefined : random(2) ? 'there' : 'back')
  server.link.fateOf = () => ({ there: delay(), back: delay(), lost: cut ? 'there' : loss() })
  // One entry for each delivery: one time in eight there is none, and one in eight of the rest
  // comes twice.
  server.link.arrivalsOf = () => (cut || !random(8) ? [] : random(8) ? [delay()] : [delay(), delay()])
  server.link.joinsAfter = delay

  /** A text of one's own that still stands in an open chat. */
  function findOwn({ open }: Device) {
    const chat = one(open.values())
    const texts = new Map(written.filter(({ deleted }) => !deleted).map(each => [each.text, each]))
    const message = one(
      chat?.now().messages.filter(each => each.mine && each.status === 'sent' && texts.has(wordsOf(each))) ??
        [],
    )
    return chat && message && { chat, message, text: texts.get(wordsOf(message))! }
  }

  // The number is a weight: they add up to 118, so writing comes up in about a third of the
  // choices.
  const habits: Record<string, [often: number, act: (device: Device) => void | Promise<void>]> = {
    write: [
      40,
      device => {
        const chatId = one(CHATS)!
        // The list only grows, so its length makes each text unique, and texts can serve as keys.
        const text = `${device.name} ${written.length}`
        written.push({ text, at: Date.now(), chatId, device, deleted: false })
        quietly(openChat(device, chatId).send(text))
      },
    ],
    edit: [
      6,
      device => {
        const { chat, message } = findOwn(device) ?? {}
        quietly(chat?.edit(message!.id, `${message!.body}!`))
      },
    ],
    remove: [
      3,
      device => {
        const { chat, message, text } = findOwn(device) ?? {}
        // Marked even if the request fails later: the check then accepts the text both there and
        // gone.
        if (text) text.deleted = true
        quietly(chat?.remove(message!.id))
      },
    ],
    openChat: [8, device => void openChat(device, one(CHATS)!)],
    leaveChat: [
      8,
      ({ open }) => {
        const chatId = one(open.keys())
        if (!chatId) return
        open.get(chatId)!.close()
        open.delete(chatId)
      },
    ],
    lookUp: [
      10,
      ({ open, person }) => {
        const [chatId, chat] = one(open) ?? []
        // One time in twenty the message looked for doesn't exist.
        if (chat) chat.jump(random(20) ? one(server.messagesOf(chatId!, person))!.id : 'gone')
      },
    ],
    toLatest: [10, ({ open }) => one(open.values())?.jump(null)],
    readOn: [10, ({ open }) => quietly(one(open.values())?.loadNewer())],
    readBack: [8, ({ open }) => quietly(one(open.values())?.loadOlder(true))],
    useOtherAccount: [
      2,
      async device => {
        device.page!.switchTo('eve')
        leaveChats(device)
        // Only cached entries go; whatever else the disk holds is still there when the first
        // person returns.
        for (const key of device.disk.keys()) if (key.startsWith('velmo.cache.')) device.disk.delete(key)
        await pass(random(20_000))
        device.page!.switchTo(device.person)
      },
    ],
    closeApp: [
      3,
      device => {
        device.page!.end()
        leaveChats(device)
        device.page = null
      },
    ],
    lookAway: [2, ({ page }) => page!.appActive.set(!page!.appActive.get())],
    enterTunnel: [
      3,
      () => {
        // Cuts the line for all devices at once. Only coming out is announced by an event.
        cut = !cut
        if (!cut) window.dispatchEvent(new Event('online'))
      },
    ],
    loseChannel: [1, () => server.resync()],
    hearCrowd: [
      4,
      async () => {
        // Up to 149 messages in quick succession, which can be more than one page of 100 for the
        // catch-up.
        for (let left = random(150); left; left--) {
          server.write('group', 'eve', `eve ${heard++}`)
          await pass(random(150))
        }
      },
    ],
  }
  const choices = Object.values(habits).flatMap(([often, act]) => Array(often).fill(act) as (typeof act)[])

  for (const device of devices) await start(device)
  for (let step = 0; step < steps; step++) {
    const device = one(devices)!
    // A closed app is started again in one of three steps that fall on it.
    if (device.page) await one(choices)!(device)
    else if (!random(3)) await start(device)
    await pass(random(4) ? random(800) : random(20_000))
    // Rarely up to 90 minutes pass, long enough for a waiting text to become more than an hour
    // old.
    if (!random(150)) await pass(random(90 * 60_000))
  }

  // Quiet.
  server.link.fateOf = () => ({})
  server.link.arrivalsOf = () => [0]
  server.link.joinsAfter = () => 0
  // What is still on the bad line fails first.
  await pass(30_000)
  // Closed apps start and hidden ones come to the front, then three minutes are left for retries.
  for (const device of devices) {
    if (!device.page) await start(device)
    device.page!.appActive.set(true)
  }
  window.dispatchEvent(new Event('online'))
  await pass(180_000)
  return { server, devices, written }
}
