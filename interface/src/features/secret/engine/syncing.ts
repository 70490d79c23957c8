import { base64ToBytes, bytesToBase64 } from '@/lib/crypto/bytes'
import { serverNow, serverNowIso } from '@/lib/server-time'
import type { Held } from './held'
import { newKeyPair, startRatchet } from './protocol'
import type { AskedChat, SecretChat, SecretChatRow } from './records'
import type { SecretTransport } from './transport'

// How chats begin and end: what the server's rows say, and what this device holds.

type Options = {
  held: Held
  transport: SecretTransport
  /** The server's rows, as last read. */
  rows: Rows
  /** An own request was withdrawn for one of the other person. */
  gaveWay(id: string, to: string): void
}
export type Rows = { get(): readonly SecretChatRow[]; set(next: readonly SecretChatRow[]): void }

const ASKED_KEPT_MS = 30 * 86_400_000

const timeOf = (text: string) => Date.parse(text) || serverNow()
const refused = (error: unknown) => {
  const status = (error as { status?: number } | null)?.status ?? 0
  return status >= 400 && status < 500
}

/** Without a sound key nobody can accept it. */
export const isRequest = (row: SecretChatRow) => row.state === 'requested' && row.initiator_key !== ''

export function createChats({ held, transport, rows, gaveWay }: Options) {
  const { me } = transport
  const { chats, asked } = held
  const starting = new Map<string, Promise<string>>()
  /** Chats that the last sync found nowhere. */
  let missing = new Set<string>()

  /** On the disk before the server hears of it: after a lost answer its row is known by this key. */
  async function askWith<T>(ask: (publicKey: string) => Promise<T>): Promise<{ pair: AskedChat; answer: T }> {
    const { publicKey, secretKey } = newKeyPair()
    const pub = bytesToBase64(publicKey)
    const pair: AskedChat = {
      id: `asked ${pub}`,
      state: 'asked',
      pub,
      sec: bytesToBase64(secretKey),
      createdAt: Date.now(),
    }
    await held.inLine(() => held.commit({ chats: [pair] }))
    try {
      return { pair, answer: await ask(pub) }
    } catch (error) {
      if (refused(error)) await forgetPair(pair)
      throw error
    }
  }

  const forgetPair = ({ id }: AskedChat) => held.inLine(() => held.commit({ goneChats: [id] }))

  const ratchetOf = (
    id: string,
    { sec, pub }: { sec: string; pub: string },
    peerKey: string,
    initiator: boolean,
  ) =>
    startRatchet(
      id,
      { publicKey: base64ToBytes(pub), secretKey: base64ToBytes(sec) },
      base64ToBytes(peerKey),
      initiator,
    )

  /** Makes the row's chat one of this device. */
  const adopt = (
    row: Pick<SecretChatRow, 'id' | 'initiator' | 'peer' | 'initiator_key' | 'created_at'>,
    pair: AskedChat,
  ) =>
    held.inLine(async () => {
      if (chats.has(row.id)) return
      const initiator = row.initiator_key === pair.pub
      const peerPub = initiator ? null : row.initiator_key
      const chat: SecretChat = {
        id: row.id,
        peer: (initiator ? row.peer : row.initiator) ?? '',
        initiator,
        sec: pair.sec,
        pub: pair.pub,
        peerPub,
        ratchet: peerPub ? ratchetOf(row.id, pair, peerPub, false) : null,
        state: initiator ? 'requested' : 'active',
        createdAt: timeOf(row.created_at),
        unread: 0,
      }
      await held.commit({ chats: [chat], goneChats: [pair.id] })
    })

  const closeHere = (id: string, closedByPeer: boolean) =>
    held.inLine(async () => {
      const chat = chats.get(id)
      if (!chat || chat.state === 'closed') return
      const { peer, initiator, pub, peerPub, createdAt, lastAt } = chat
      const left = { id, peer, initiator, pub, peerPub, createdAt, lastAt }
      const closed: SecretChat = { ...left, state: 'closed', closedByPeer, sec: '', ratchet: null, unread: 0 }
      await held.commit({ chats: [closed], emptied: [id] })
    })

  const forget = async (id: string) => {
    await held.inLine(() => held.commit({ goneChats: [id], emptied: [id] }))
    rows.set(rows.get().filter(row => row.id !== id))
  }

  async function follow(row: SecretChatRow) {
    const pair = asked.get((row.initiator === me ? row.initiator_key : row.peer_key) ?? '')
    if (pair && row.initiator_key && !chats.has(row.id)) {
      if (row.state === 'closed') await forgetPair(pair)
      else await adopt(row, pair)
    }
    const chat = chats.get(row.id)
    if (!chat || chat.state === 'closed') return
    if (row.state === 'closed') return closeHere(row.id, row.closed_by !== me)
    const peerKey = row.peer_key
    if (!chat.initiator || chat.state !== 'requested' || row.state !== 'active' || !peerKey) return
    await held.change(row.id, now =>
      now.ratchet
        ? null
        : { chat: { peerPub: peerKey, ratchet: ratchetOf(row.id, now, peerKey, true), state: 'active' } },
    )
  }

  async function accept(row: SecretChatRow): Promise<boolean> {
    if (!row.initiator_key) return false
    const { pair, answer } = await askWith(pub => transport.accept(row.id, pub))
    if (answer) await adopt(row, pair)
    else {
      // An earlier answer may have been lost: then the row has a key of this device.
      for (const now of await transport.chatsById([row.id])) await follow(now)
      if (asked.has(pair.pub)) await forgetPair(pair)
    }
    return chats.has(row.id)
  }

  const asksMe = (row: SecretChatRow, from: string | null) =>
    isRequest(row) && row.initiator === from && row.peer === me && !chats.has(row.id)

  /** Both have asked each other: the request with the smaller id stays, which each side finds out alone. */
  async function giveWay({ id, peer, givesWayTo = '' }: SecretChat) {
    if (rows.get().find(row => row.id === id)?.state !== 'requested') return
    let kept = givesWayTo
    if (chats.get(kept)?.state !== 'active') {
      const other = rows.get().find(row => asksMe(row, peer))
      if (!other || other.id > id) return
      kept = other.id
      await held.change(id, () => ({ chat: { givesWayTo: kept } }))
      if (!(await accept(other))) return
    }
    // Tried until it works: whoever accepts it later would write to nobody.
    await transport.close(id)
    gaveWay(id, kept)
    await forget(id)
  }

  /** An ended session gets empty lists as well, so a chat is gone only when two syncs in a row are certain of it. */
  async function closeVanished(ids: readonly string[], found: ReadonlySet<string>) {
    const lost = ids.filter(id => !found.has(id))
    const before = missing
    missing = new Set()
    if (!lost.length || !(await transport.signedIn())) return
    const still = new Set((await transport.chatsById(lost)).map(({ id }) => id))
    if (!(await transport.signedIn())) return
    for (const id of lost) {
      if (still.has(id)) continue
      if (before.has(id)) await closeHere(id, true)
      else missing.add(id)
    }
  }

  const openHere = () => [...chats.values()].filter(({ state }) => state !== 'closed').map(({ id }) => id)

  async function readRows(ids: readonly string[]) {
    const newest = await transport.chats()
    const known = new Set(newest.map(({ id }) => id))
    const older = await transport.chatsById(ids.filter(id => !known.has(id)))
    rows.set([...newest, ...older])
  }

  /** One row that can't be followed holds up no other. */
  async function followRows() {
    for (const row of rows.get()) await follow(row).catch(() => {})
  }

  async function start(peer: string): Promise<string> {
    // Without an answer the rows of the last sync have to do.
    await readRows(openHere()).catch(() => {})
    await followRows()
    const request = rows.get().find(row => asksMe(row, peer))
    if (request && (await accept(request))) return request.id
    const own = [...chats.values()].find(
      chat => chat.initiator && chat.peer === peer && chat.state === 'requested',
    )
    if (own && rows.get().some(row => row.id === own.id && row.state === 'requested')) return own.id
    const { pair, answer: id } = await askWith(pub => transport.start(peer, pub))
    const created_at = serverNowIso()
    await adopt({ id, initiator: me, peer, initiator_key: pair.pub, created_at }, pair)
    return id
  }

  return {
    /** Brings the chats to where the server's rows have them. */
    async sync() {
      // Before the rows are read: a chat that starts meanwhile is missing there.
      const ids = openHere()
      await readRows(ids)
      await followRows()
      for (const chat of [...chats.values()]) {
        if (chat.initiator && chat.state === 'requested') await giveWay(chat).catch(() => {})
      }
      await closeVanished(ids, new Set(rows.get().map(({ id }) => id)))
      const old = [...asked.values()].filter(({ createdAt }) => createdAt < Date.now() - ASKED_KEPT_MS)
      for (const pair of old) await forgetPair(pair)
    },
    /** Pressed twice it starts once. */
    start(peer: string): Promise<string> {
      const running = starting.get(peer) ?? start(peer).finally(() => starting.delete(peer))
      starting.set(peer, running)
      return running
    },
    accept,
    async close(id: string) {
      await transport.close(id)
      await closeHere(id, false)
    },
    async remove(id: string) {
      if (chats.get(id)?.state !== 'closed') await transport.close(id).catch(() => {})
      await forget(id)
    },
  }
}
