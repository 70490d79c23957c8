// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MessageView } from '@/lib/messenger/records/message'
import type { Fate, ScriptedRequest } from '@/lib/messenger/scripted/link'
import { createScriptedServer } from '@/lib/messenger/scripted/server'
import { type OpenedChat, type Page, startPage } from './testing'

// Stays in force when startPage resets the modules, so both pages get the silent one.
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
    // Math.imul keeps the low 32 bits and >>> 0 makes them unsigned, so the quotient stays below
    // 1. Seed 1 gives 1103527590, about 0.257 of the range: random(4) is then 1 and random(10) is
    // 2.
    state = (Math.imul(state, 1103515245) + 12345) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

type Side = {
  name: string
  page: Page
  chat: OpenedChat
  /** When nothing could be read: the window was away, or the app locked. */
  shut: { from: number; to: number }[]
}

/** Two people write to each other over a line that stalls, loses, repeats and overtakes itself. */
async function writeToEachOther(seed: number, steps: number) {
  // Acts, delays and losses all draw from this one sequence. A draw that is added, left out or
  // moved changes the rest of the run for the same seed.
  const random = randomOf(seed)
  // An empty list gives undefined, as random(0) is 0.
  const one = <T>(list: readonly T[]): T | undefined => list[random(list.length)]
  const server = createScriptedServer()
  for (const name of ['ann', 'bob']) server.addPerson(name, name)
  server.addChat({ id: 'c', members: ['ann', 'bob'] })
  const sides: Side[] = []
  for (const name of ['ann', 'bob']) {
    const page = await startPage(server, name)
    sides.push({ name, page, chat: page.open('c'), shut: [] })
  }
  await pass(100)

  let cut = false
  // Three in four take less than 200 ms, the rest up to 6 s, so a later request can overtake an
  // earlier one.
  const delay = () => (random(4) ? random(200) : random(6000))
  const fates = new Map<ScriptedRequest, Fate>()
  server.link.fateOf = request => {
    const lost = random(10) ? undefined : random(2) ? 'there' : 'back'
    // While the line is cut, two in three are lost on the way there; the others keep the usual
    // chance of one in ten.
    const fate: Fate = { there: delay(), back: delay(), lost: cut && random(3) ? 'there' : lost }
    fates.set(request, fate)
    return fate
  }
  server.link.arrivalsOf = () => (cut || !random(8) ? [] : random(8) ? [delay()] : [delay(), delay()])

  let written = 0
  // Sends and edits are expected to fail here, and a rejection that nobody catches would fail the
  // test run.
  const quietly = (answer: Promise<unknown>) => void answer.catch(() => {})
  const ownOf = ({ chat }: Side) =>
    one(
      chat
        .now()
        .messages.filter(({ mine, status }) => mine && status === 'sent')
        .slice(-30),
    )
  // Sending stands twice, so it is two acts in five; deleting comes to one in fifteen at most.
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
  function shut({ page, shut }: Side) {
    const close = random(2)
      ? (on: boolean) => page.appActive.set(!on)
      : (on: boolean) => page.setReadsProbe(() => on)
    const last = shut.at(-1)
    // Shut a second time, the side would be opened by the first timer while the second span still
    // counts as shut.
    if (last && last.to > Date.now()) return
    const ms = random(2) ? random(5000) : random(60_000)
    shut.push({ from: Date.now(), to: Date.now() + ms })
    close(true)
    setTimeout(() => close(false), ms)
  }
  for (let step = 0; step < steps; step++) {
    if (!random(100)) shut(sides[random(2)]!)
    acts[random(acts.length)]!(sides[random(2)]!)
    await pass(random(600))
    if (!random(300)) cut = !cut
    if (!cut && !random(200)) server.resync()
  }

  // Quiet.
  cut = false
  // From here on nothing is added to `fates`, so the checks of read marks cover the bad line
  // alone.
  server.link.fateOf = () => ({})
  server.link.arrivalsOf = () => [0]
  // Longer than a side can stay shut, so both are open again afterwards.
  await pass(60_000)
  window.dispatchEvent(new Event('online'))
  await pass(10_000)
  for (const { chat } of sides) {
    for (const { id, status } of chat.now().messages) if (status === 'failed') quietly(chat.retry(id))
    await pass(1000)
  }
  await pass(60_000)
  return { server, sides, fates }
}

it('shows both of them what the server has, and marks as read what they have seen', async () => {
  const seed = Number(process.env.SEED ?? 1)
  const { server, sides, fates } = await writeToEachOther(seed, Number(process.env.STEPS ?? 800))
  for (const { name, chat, shut } of sides) {
    const hint = `SEED=${seed}, ${name}`
    chat.reloadMessages()
    await pass(1000)
    // Fake time moves only while `pass` runs; waiting for loadOlder alone might never end.
    while (chat.now().hasOlder) await Promise.all([chat.loadOlder(), pass(100)])
    const summary = (list: readonly MessageView[]) =>
      list.map(({ id, body, status, reactions = [] }, i) => {
        // Nobody tells of reactions that were missed: they come with the newest page.
        const isNewest = i >= list.length - 50
        const given = reactions
          .map(({ emoji, count, mine }) => `${emoji}${count}${mine ? ' mine' : ''}`)
          .sort()
        // Whether the other has read it is left out of the comparison, since a mark may have been
        // lost.
        return [id, body, status === 'read' ? 'sent' : status, ...(isNewest ? given : [])].join(' ')
      })
    expect(summary(chat.now().messages), hint).toEqual(summary(server.messagesOf('c', name)))

    const marks = [...fates].filter(([{ person, operation }]) => person === name && operation === 'markRead')
    const hidden = ({ at }: { at: number }) => shut.some(({ from, to }) => at > from && at < to)
    expect(
      marks.filter(([request]) => hidden(request)),
      hint,
    ).toEqual([])
    // Lost marks don't count: another may follow them sooner.
    const times = marks.filter(([, { lost }]) => !lost).map(([{ at }]) => at)
    // Marks at 10 000 and 12 000 are too close, unless the side was shut in between, say from 9
    // 000 to 11 000.
    const close = times.filter((at, i) => {
      const before = times[i - 1] ?? 0
      return at - before < 2500 && !shut.some(({ from, to }) => from <= at && to >= before)
    })
    expect(close, hint).toEqual([])
    // Without marks the two checks above would pass on empty lists.
    expect(times.length, hint).toBeGreaterThan(5)
  }
}, 900_000)
