// The live channels: row changes go to those whom the table's own row rules let read the row, broadcasts to the
// members of the conversation they are about.
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Catalog } from './catalog'
import type { Database, Person, Query, Row } from './database'
import { type Frame, readFrame } from './live-frames'
import type { Tokens } from './tokens'
import { rationed } from './turns'
import { personOf } from './web'
import { type Change, named, whoHears } from './who-hears'

type Asked = { event: string; schema?: string; table?: string; filter?: string }
type Wish = Asked & { id: number; column?: string; value?: string }
type Channel = {
  socket: WebSocket
  topic: string
  person: Person
  wishes: Wish[]
  echo: boolean
  /** Hears nothing before its session was found to be alive. */
  open: boolean
  /** Something was told before that. */
  missed: boolean
}
type Reply = (status: 'ok' | 'error', response: Row) => void

/** What waits for somebody who no longer reads fills the memory. */
export const mostUnread = 16 * 1024 * 1024
const silentFor = 120_000
/** Far more than the interface uses: each change is held against all of them. */
const most = { wishes: 100, channels: 200, unanswered: 200, letters: 200 }
/** Beyond these a person's oldest socket goes: it is likely a dead one. */
const mostOfPerson = { sockets: 50, channels: 1000 }
/** What a lively hour leaves waiting would otherwise take all memory. */
const mostAtOnce = 300
/** What was told is kept for those who join just after it. Only the newest of it are held against the row rules. */
const remembered = { changes: 2000, ms: 30_000, looks: 20 }
const typingTopic = /^realtime:kiv:typing:([0-9a-f-]{36})$/
const isId = (value: unknown) => typeof value === 'string' && /^[0-9a-f-]{36}$/.test(value)

function matches(wish: Wish, change: Change): boolean {
  if (wish.table !== change.name || (wish.event !== '*' && wish.event !== change.event)) return false
  return !wish.column || String(change.content[wish.column]) === wish.value
}

/** Wishes and row rules go by short values; long texts would fill the memory. */
const inShort = (change: Change): Change => ({
  ...change,
  content: Object.fromEntries(
    Object.entries(change.content).filter(([, value]) => JSON.stringify(value).length <= most.letters),
  ),
})

/** A poll says all of itself each time: of its changes that wait together the newest is enough. */
function withoutOutdated(changes: Change[]): Change[] {
  const polls = changes.filter(({ name }) => name === 'polls')
  const newest = new Map(polls.map(change => [change.content.message_id, change]))
  return changes.filter(change => change.name !== 'polls' || newest.get(change.content.message_id) === change)
}

export function live(database: Database, tokens: Tokens, catalog: Catalog, endSeat: (id: string) => void) {
  const server = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 })
  /** The open channels of each person. */
  const online = new Map<string, Set<Channel>>()
  const byTopic = new Map<string, Set<Channel>>()
  let wishes = 0
  let told: { change: Change; at: number }[] = []
  /** Since then all that was told is remembered. */
  let toldSince = performance.now()

  function list(all: Map<string, Set<Channel>>, key: string, channel: Channel) {
    const listed = all.get(key) ?? new Set()
    all.set(key, listed.add(channel))
    return listed
  }
  function unlist(all: Map<string, Set<Channel>>, key: string, channel: Channel) {
    const listed = all.get(key)
    listed?.delete(channel)
    if (!listed?.size) all.delete(key)
  }

  function wishOf(asked: Asked): Wish {
    const [, column, value] = /^(\w+)=eq\.(.*)$/s.exec(asked.filter ?? '') ?? []
    return { ...asked, id: ++wishes, column, value }
  }

  /** Who of those online wants each of these changes, all of one table. */
  function whoWants(changes: Change[]): Set<string>[] {
    const table = changes[0]!.name
    const wanting = changes.map(() => new Set<string>())
    if (!catalog.tables.has(table)) return wanting
    for (const [person, channels] of online) {
      const about = [...channels].flatMap(({ wishes }) => wishes.filter(wish => wish.table === table))
      if (!about.length) continue
      for (const [at, change] of changes.entries())
        if (about.some(wish => matches(wish, change))) wanting[at]!.add(person)
    }
    return wanting
  }

  function cut() {
    for (const socket of server.clients) socket.terminate()
  }

  function send(socket: WebSocket, ...frame: unknown[]) {
    if (socket.bufferedAmount > mostUnread) socket.terminate()
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(frame))
  }

  function deliver(channel: Channel, change: Change) {
    const ids = channel.wishes.filter(wish => matches(wish, change)).map(({ id }) => id)
    if (!ids.length) return
    if (!channel.open) {
      channel.missed = true
      return
    }
    const gone = change.event === 'DELETE'
    send(channel.socket, null, null, channel.topic, 'postgres_changes', {
      ids,
      data: {
        schema: 'public',
        table: change.name,
        type: change.event,
        commit_timestamp: change.at,
        columns: [],
        record: gone ? {} : change.content,
        old_record: gone ? change.content : {},
        errors: null,
      },
    })
  }

  function remember(changes: Change[]) {
    const at = performance.now()
    const young = told.filter(one => one.at > at - remembered.ms)
    young.push(
      ...changes
        .filter(({ name }) => catalog.tables.has(name))
        .map(change => ({ change: inShort(change), at })),
    )
    told = young.slice(-remembered.changes)
    if (told.length < young.length) toldSince = told[0]!.at
  }

  /** How long ago the last change was that this channel would have told: whoever read before it reads again. */
  async function quietFor({ person: { id }, wishes }: Channel, places: Set<string | null>, query: Query) {
    const now = performance.now()
    const since = Math.max(toldSince, now - remembered.ms)
    const isOffered = (change: Change) =>
      change.only_for ? change.only_for === id : places.has(change.place) || named(change).includes(id)
    const offered = told
      .filter(
        ({ at, change }) => at > since && wishes.some(wish => matches(wish, change)) && isOffered(change),
      )
      .toReversed()
    for (const [looks, { at, change }] of offered.entries()) {
      const { name, content, only_for } = change
      if (only_for || looks === remembered.looks) return now - at
      const heard = `select app.hears_${name}(jsonb_populate_record(null::${name}, $1)) as so`
      if ((await query(heard, [content]))[0]!.so) return now - at
    }
    return now - since
  }

  function endSession(session: string, person: string) {
    for (const channel of online.get(person) ?? []) {
      if (channel.person.session === session) channel.socket.terminate()
    }
  }

  /** Tells of the oldest changes that wait; false when no more do. */
  async function spreadSome(): Promise<boolean> {
    const told = await database.own(async query => {
      const changes = await query<Change>(
        `with gone as (delete from app.changes where n in (select n from app.changes order by n limit $1) returning *)
        select *, app.place_of(name, content) as place from gone order by n`,
        [mostAtOnce],
      )
      // First, so that whoever joins meanwhile finds them.
      remember(changes)
      const open = withoutOutdated(changes.filter(({ event, only_for }) => event !== 'END' && !only_for))
      const readers = open.length && online.size ? await whoHears(query, open, whoWants) : []
      return changes.map(change => ({
        change,
        people: change.only_for ? [change.only_for] : (readers[open.indexOf(change)] ?? []),
      }))
    })
    for (const { change } of told) {
      if (change.event !== 'END') continue
      if (change.name === 'call_seats') endSeat(change.content.id)
      else endSession(change.content.id, change.content.user_id)
    }
    for (const { change, people } of told) {
      for (const person of people) for (const channel of online.get(person) ?? []) deliver(channel, change)
    }
    return told.length === mostAtOnce
  }

  async function spread() {
    while (await spreadSome());
  }

  /** Whoever listens reads anew when their socket is back, so what was lost is no gap. */
  async function startOver(error: unknown) {
    console.error('Live changes were lost:', error)
    cut()
    told = []
    toldSince = performance.now()
    await database.own(query => query('delete from app.changes')).catch(() => {})
  }

  // One after the other, or a later change could overtake an earlier one.
  let line = Promise.resolve()
  let waiting = false
  let closed = false
  function flush(): Promise<void> {
    if (waiting || closed) return line
    waiting = true
    line = line.then(async () => {
      waiting = false
      await spread().catch(startOver)
    })
    return line
  }

  // Each goes to a whole group. What is left out runs out by itself on their screens.
  const mayType = rationed(30, 10_000)

  /** Who is typing, in the server's words: to the members' channels alone. */
  async function broadcast(person: Person, topic: string, { event, payload }: Row, from?: Channel) {
    const conversation = typingTopic.exec(topic)?.[1]
    if (!conversation || event !== 'typing' || payload?.userId !== person.id) return
    if (!mayType(person.id)) return
    const there = [...(byTopic.get(topic) ?? [])]
    const members = await database.as(person, query =>
      query('select * from app.typing_audience($1, $2)', [conversation, there.map(each => each.person.id)]),
    )
    if (!members[0]) return
    const told = {
      userId: person.id,
      name: members[0].typist,
      typing: payload.typing === true,
      kind: ['voice', 'video'].includes(payload.kind) ? payload.kind : 'text',
      ...('topic' in payload && { topic: isId(payload.topic) ? payload.topic : null }),
    }
    const ids = new Set(members.map(({ id }) => id))
    for (const channel of there) {
      if (!channel.open || !ids.has(channel.person.id) || (channel === from && !from.echo)) continue
      send(channel.socket, null, null, topic, 'broadcast', { type: 'broadcast', event, payload: told })
    }
  }

  /** How long it was quiet for whoever joins; null: they may not. Nobody's joining takes what the others need to hear. */
  function join(channel: Channel): Promise<number | null> {
    const conversation = typingTopic.exec(channel.topic)?.[1]
    return database.as(channel.person, async query => {
      const [mine] = await query('select array(select app.my_conversations()) as places')
      const places = new Set<string | null>(mine!.places)
      if (conversation && !places.has(conversation)) return null
      return quietFor(channel, places, query).catch(() => 0)
    })
  }

  server.on('connection', (socket: WebSocket) => {
    const mine = new Map<string, Channel>()
    let unanswered = 0
    function leave(topic: string) {
      const channel = mine.get(topic)
      if (!channel) return
      mine.delete(topic)
      unlist(online, channel.person.id, channel)
      unlist(byTopic, topic, channel)
    }

    async function subscribe(topic: string, payload: Row, reply: Reply) {
      const person = personOf(String(payload.access_token ?? ''), tokens)
      if (!person) return reply('error', { reason: 'Authentication required' })
      leave(topic)
      const asked: Asked[] = payload.config?.postgres_changes ?? []
      if (asked.length > most.wishes || mine.size >= most.channels) {
        return reply('error', { reason: 'Too many subscriptions' })
      }
      if ([topic, ...asked.flatMap(Object.values)].some(text => String(text).length > most.letters)) {
        return reply('error', { reason: 'Too long a subscription' })
      }
      const channel: Channel = {
        socket,
        topic,
        person,
        wishes: asked.map(wishOf),
        echo: Boolean(payload.config?.broadcast?.self),
        open: false,
        missed: false,
      }
      // Listed before its session is looked up, so that one which ends meanwhile finds it.
      mine.set(topic, channel)
      list(byTopic, topic, channel)
      const all = list(online, person.id, channel)
      const sockets = [...new Set([...all].map(each => each.socket))]
      if (sockets.length > mostOfPerson.sockets || all.size > mostOfPerson.channels) {
        sockets.find(each => each !== socket)?.terminate()
      }
      const quiet = await join(channel).catch(() => null)
      if (mine.get(topic) !== channel) return
      channel.open = quiet !== null
      if (quiet !== null) {
        return reply('ok', {
          postgres_changes: channel.wishes.map(({ id }, at) => ({ ...asked[at], id })),
          quiet_ms: channel.missed ? 0 : Math.floor(quiet),
        })
      }
      leave(topic)
      return reply('error', { reason: 'You do not have permissions to read from this channel' })
    }

    async function answer({ join, ref, topic, event, payload }: Frame) {
      const reply: Reply = (status, response) =>
        send(socket, join, ref, topic, 'phx_reply', { status, response })
      if (event === 'heartbeat') return reply('ok', {})
      if (event === 'phx_join') return subscribe(topic, payload, reply)
      const channel = mine.get(topic)
      if (!channel) return
      if (event === 'access_token') {
        const person = personOf(String(payload.access_token ?? ''), tokens)
        // Under another session the channel would outlive the end of its own.
        if (person?.session === channel.person.session) channel.person = person
      } else if (event === 'phx_leave') {
        leave(topic)
        reply('ok', {})
        send(socket, join, null, topic, 'phx_close', {})
      } else if (event === 'broadcast') {
        await broadcast(channel.person, topic, payload, channel)
        if (ref) reply('ok', {})
      }
    }

    socket.on('close', () => {
      for (const topic of [...mine.keys()]) leave(topic)
    })
    socket.on('error', () => {})
    socket.on('message', (data, binary) => {
      let frame: Frame
      try {
        frame = readFrame(data, binary)
      } catch {
        return socket.close(1003)
      }
      if (++unanswered > most.unanswered) return socket.terminate()
      answer(frame)
        .catch(() => socket.terminate())
        .finally(() => unanswered--)
    })
  })

  return {
    connect(message: IncomingMessage, socket: Duplex, head: Buffer) {
      // Clients say that they are there at least once a minute.
      message.socket.setTimeout(silentFor, () => socket.destroy())
      server.handleUpgrade(message, socket, head, opened => server.emit('connection', opened, message))
    },
    /** Tells everybody concerned what has changed since the last time. */
    flush,
    broadcast,
    cut,
    async close() {
      closed = true
      cut()
      server.close()
      await line
    },
  }
}

export type Live = ReturnType<typeof live>
