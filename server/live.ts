// The live channels: row changes go to those whom the table's own row rules let read the row, broadcasts to the
// members of the conversation they are about.
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type RawData, type WebSocket, WebSocketServer } from 'ws'
import type { Catalog } from './catalog'
import type { Database, Person, Query, Row } from './database'
import { isSqlError, sessionEnded } from './refusal'
import { quote } from './select'
import type { Tokens } from './tokens'
import { personOf } from './web'

type Wish = { id: number; event: string; schema?: string; table?: string; filter?: string }
type Channel = { socket: WebSocket; topic: string; person: Person; wishes: Wish[]; echo: boolean }
type Change = { n: number; at: string; name: string; event: string; content: Row; only_for: string | null }
type Frame = { join: string | null; ref: string | null; topic: string; event: string; payload: Row }

const typingTopic = /^realtime:kiv:typing:([0-9a-f-]{36})$/

/** A frame of the client library: JSON, or for broadcasts a small head with the lengths of its five texts. */
function readFrame(data: RawData, binary: boolean): Frame {
  const bytes = Buffer.isBuffer(data)
    ? data
    : Buffer.concat([data].flat().map(part => Buffer.from(part as never)))
  if (!binary) {
    const [join, ref, topic, event, payload] = JSON.parse(bytes.toString())
    if (typeof topic !== 'string' || typeof event !== 'string') throw new Error('no frame')
    return { join, ref, topic, event, payload: payload ?? {} }
  }
  if (bytes[0] !== 3) throw new Error('no frame')
  let at = 7
  const texts = [...bytes.subarray(1, 6)].map(length => {
    at += length
    return bytes.subarray(at - length, at).toString()
  })
  const [join = '', ref = '', topic = '', event = ''] = texts
  const payload = JSON.parse(bytes.subarray(at).toString())
  return { join, ref, topic, event: 'broadcast', payload: { type: 'broadcast', event, payload } }
}

function groupBy<T, K>(items: Iterable<T>, keyOf: (item: T) => K): Map<K, T[]> {
  const groups = new Map<K, T[]>()
  for (const item of items) {
    const group = groups.get(keyOf(item))
    if (group) group.push(item)
    else groups.set(keyOf(item), [item])
  }
  return groups
}

function matches(wish: Wish, change: Change): boolean {
  if (wish.table !== change.name || (wish.event !== '*' && wish.event !== change.event)) return false
  const filter = /^(\w+)=eq\.(.*)$/s.exec(wish.filter ?? '')
  return !filter || String(change.content[filter[1]!]) === filter[2]
}

export function live(database: Database, tokens: Tokens, catalog: Catalog) {
  const server = new WebSocketServer({ noServer: true, maxPayload: 1024 * 1024 })
  const channels = new Set<Channel>()
  let wishes = 0

  const send = (socket: WebSocket, ...frame: unknown[]) => {
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(frame))
  }

  /** Which of the changes this person may read, by the row rule of each table. */
  async function readable(query: Query, changes: Change[]): Promise<Set<number>> {
    const seen = new Set<number>()
    for (const [name, same] of groupBy(changes, change => change.name)) {
      const table = catalog.tables.get(name)
      if (!table) continue
      const rows = await query(
        `select c.n from unnest($1::bigint[], $2::jsonb[]) c(n, content),
          jsonb_populate_record(null::${quote(name)}, c.content) as ${quote(name)}
        where ${table.readRule}`,
        [same.map(({ n }) => n), same.map(({ content }) => JSON.stringify(content))],
      )
      for (const { n } of rows) seen.add(n)
    }
    return seen
  }

  /** A session may end at any moment; whatever happens to one person's events, the others get theirs. */
  function nothing(error: unknown) {
    if (!isSqlError(error) || error.code !== sessionEnded) console.error('Live changes were lost:', error)
    return new Set<number>()
  }

  function deliver(channel: Channel, change: Change) {
    const ids = channel.wishes.filter(wish => matches(wish, change)).map(({ id }) => id)
    if (!ids.length) return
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

  function endSession(session: string) {
    for (const { socket, person } of [...channels]) if (person.session === session) socket.terminate()
  }

  async function spread() {
    const changes = await database.own(query =>
      query<Change>('with gone as (delete from app.changes returning *) select * from gone order by n'),
    )
    if (!changes.length) return
    for (const { event, content } of changes) if (event === 'END') endSession(String(content.id))
    const rows = changes.filter(({ event }) => event !== 'END')

    const people = groupBy(channels, ({ person }) => person.session)
    const asked = [...people.values()].map(async mine => {
      const { person } = mine[0]!
      const wanted = rows.filter(
        change =>
          (change.only_for ?? person.id) === person.id &&
          mine.some(channel => channel.wishes.some(wish => matches(wish, change))),
      )
      if (!wanted.length) return
      const open = wanted.filter(change => !change.only_for)
      const seen = open.length
        ? await database.as(person, query => readable(query, open)).catch(nothing)
        : new Set<number>()
      return { mine, told: wanted.filter(change => change.only_for || seen.has(change.n)) }
    })
    for (const answer of await Promise.all(asked)) {
      if (!answer) continue
      for (const change of answer.told) for (const channel of answer.mine) deliver(channel, change)
    }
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
      await spread().catch(error => console.error('Live changes were lost:', error))
    })
    return line
  }

  /** To the members' channels alone, and only in the sender's own name. */
  async function broadcast(person: Person, topic: string, payload: Row, from?: Channel) {
    const conversation = typingTopic.exec(topic)?.[1]
    if (!conversation || payload.payload?.userId !== person.id) return
    const members = await database.as(person, query =>
      query('select app.typing_audience($1) as id', [conversation]),
    )
    const ids = new Set(members.map(({ id }) => id))
    for (const channel of channels) {
      if (channel.topic !== topic || !ids.has(channel.person.id) || (channel === from && !from.echo)) continue
      send(channel.socket, null, null, topic, 'broadcast', payload)
    }
  }

  async function mayJoin(person: Person, topic: string) {
    const conversation = typingTopic.exec(topic)?.[1]
    const [answer] = await database.as(person, query =>
      query('select $1::uuid is null or $1 in (select app.my_conversations()) as ok', [conversation ?? null]),
    )
    return answer!.ok as boolean
  }

  server.on('connection', (socket: WebSocket) => {
    const mine = new Map<string, Channel>()
    const leave = (topic: string) => {
      const channel = mine.get(topic)
      if (channel) channels.delete(channel)
      mine.delete(topic)
    }

    async function answer({ join, ref, topic, event, payload }: Frame) {
      const reply = (status: string, response: Row) =>
        send(socket, join, ref, topic, 'phx_reply', { status, response })
      if (event === 'heartbeat') return reply('ok', {})
      if (event === 'phx_join') {
        const person = personOf(String(payload.access_token ?? ''), tokens)
        if (!person) return reply('error', { reason: 'Authentication required' })
        const allowed = await mayJoin(person, topic).catch(() => false)
        if (!allowed)
          return reply('error', { reason: 'You do not have permissions to read from this channel' })
        leave(topic)
        if (socket.readyState !== socket.OPEN) return
        const asked: Wish[] = payload.config?.postgres_changes ?? []
        const channel: Channel = {
          socket,
          topic,
          person,
          wishes: asked.map(wish => ({ ...wish, id: ++wishes })),
          echo: Boolean(payload.config?.broadcast?.self),
        }
        mine.set(topic, channel)
        channels.add(channel)
        return reply('ok', { postgres_changes: channel.wishes })
      }
      const channel = mine.get(topic)
      if (!channel) return
      if (event === 'access_token') {
        const person = personOf(String(payload.access_token ?? ''), tokens)
        if (person?.id === channel.person.id) channel.person = person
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
      answer(frame).catch(() => socket.terminate())
    })
  })

  return {
    connect(message: IncomingMessage, socket: Duplex, head: Buffer) {
      server.handleUpgrade(message, socket, head, opened => server.emit('connection', opened, message))
    },
    /** Tells everybody concerned what has changed since the last time. */
    flush,
    broadcast,
    cut() {
      for (const socket of server.clients) socket.terminate()
    },
    async close() {
      closed = true
      for (const socket of server.clients) socket.terminate()
      server.close()
      await line
    },
  }
}

export type Live = ReturnType<typeof live>
