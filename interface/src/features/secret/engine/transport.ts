import type { BackendClient } from '@/lib/backend/client'
import { inChunks } from '@/lib/chunks'
import { toHex } from '@/lib/crypto/bytes'
import { secureRandomBytes } from '@/lib/crypto/random'
import { request } from '@/lib/net/request'
import { every } from '@/lib/timers'
import { answerOf } from '@/providers/messenger/remote/core/answer'
import { bytesOf } from './payload'
import type { SecretChatRow } from './records'

// What the two devices exchange by way of the server, which only ever has public keys and what is sealed.

type Bytes = Uint8Array<ArrayBuffer>
export type SecretBody = { id: string; chat_id: string; body: string }
/** `more`: others follow once these were taken. */
export type Inbox = { bodies: readonly SecretBody[]; more: boolean }

const BUCKET = 'secret-files'
const CHAT_COLUMNS = 'id, initiator, peer, initiator_key, peer_key, state, created_at, closed_by'
const NEWEST = 200
/** So many bodies are asked for at once, and fewer where the answer would be too large. */
const AT_ONCE = [500, 50, 5]
const TOO_LARGE = '54000'
/** As many ids as fit into an address. */
const IDS = 100
const SYNC_MS = 20_000
const FILE_MS = 600_000
const LINK_SECONDS = 600

const keyOrNull = (text: unknown) => (bytesOf(text, 32) ? (text as string) : null)

/** A row with a key that is none stands for itself: it must not hold up the others. */
export function readRow(row: SecretChatRow): SecretChatRow {
  return { ...row, initiator_key: keyOrNull(row.initiator_key) ?? '', peer_key: keyOrNull(row.peer_key) }
}

/** A channel of the same name can be joined only once the earlier one has been left. */
let leaving: Promise<unknown> = Promise.resolve()

export function makeTransport(db: BackendClient, me: string) {
  const chats = () => db.from('secret_chats').select(CHAT_COLUMNS)
  const messages = () => db.from('secret_messages')
  const bucket = () => db.storage.from(BUCKET)
  async function ofEach<T>(ids: readonly string[], read: (ids: string[]) => Promise<T[]>): Promise<T[]> {
    return (await Promise.all(inChunks(ids, IDS).map(read))).flat()
  }

  async function oldest(ids: string[], [most = 1, ...fewer] = AT_ONCE): Promise<Inbox> {
    const { data, error } = await messages()
      .select('id, chat_id, sender, body, created_at')
      .in('chat_id', ids)
      .neq('sender', me)
      .order('created_at')
      .limit(most)
    if (error?.code === TOO_LARGE && fewer.length) return oldest(ids, fewer)
    if (error) throw error
    return { bodies: data, more: data.length >= most }
  }

  return {
    me,
    /** The newest. */
    async chats(): Promise<SecretChatRow[]> {
      const rows = await answerOf(chats().order('created_at', { ascending: false }).limit(NEWEST))
      return rows.map(readRow)
    },
    async chatsById(ids: readonly string[]): Promise<SecretChatRow[]> {
      const rows = await ofEach(ids, some => answerOf(chats().in('id', some)))
      return rows.map(readRow)
    },
    /** Without a valid session the server's lists are empty, which says nothing of the chats. */
    async signedIn(): Promise<boolean> {
      const { data, error } = await db.auth.getUser()
      return !error && data.user?.id === me
    },
    start: async (peer: string, key: string) =>
      String(await answerOf(db.rpc('start_secret_chat', { p_peer: peer, p_key: key }))),
    accept: async (chat: string, key: string) =>
      (await answerOf(db.rpc('accept_secret_chat', { p_chat: chat, p_key: key }))) === true,
    async close(chat: string) {
      await answerOf(db.rpc('close_secret_chat', { p_chat: chat }))
    },
    async send(chat: string, body: string, silent: boolean) {
      await answerOf(messages().insert({ chat_id: chat, body, ...(silent && { silent }) }))
    },
    /** What waits for this device in these chats, in the order in which it was sent. */
    async inbox(held: readonly string[]): Promise<Inbox> {
      const parts = await Promise.all(inChunks(held, IDS).map(ids => oldest(ids)))
      return { bodies: parts.flatMap(({ bodies }) => bodies), more: parts.some(({ more }) => more) }
    },
    async ack(ids: readonly string[]) {
      await ofEach(ids, async some => [await answerOf(messages().delete().in('id', some))])
    },
    async upload(chat: string, data: Bytes): Promise<string> {
      const path = `${chat}/${toHex(secureRandomBytes(16))}`
      // The browser would copy plain bytes into the request while the page stands still.
      const body = new Blob([data], { type: 'application/octet-stream' })
      const { error } = await bucket().upload(path, body, { upsert: false })
      if (error) throw error
      return path
    },
    async download(path: string): Promise<Bytes> {
      const { data, error } = await bucket().createSignedUrl(path, LINK_SECONDS)
      if (error) throw error
      const answer = await request(data.signedUrl, { timeout: FILE_MS, cache: 'no-store' })
      if (!answer.ok) throw new Error(`download ${answer.status}`)
      return new Uint8Array(await answer.arrayBuffer())
    },
    /** Fails when nobody has answered. */
    async removeFile(path: string) {
      const { error } = await bucket().remove([path])
      if (error && !(Number(error.status) < 500)) throw error
    },
    /** Calls after every change at the server, and now and then in case one was lost. */
    watch(heard: () => void): () => void {
      let channel: ReturnType<BackendClient['channel']> | undefined
      let over = false
      const join = () => {
        if (over) return
        channel = db
          .channel(`secret-${me}`)
          .on('postgres_changes', { schema: 'public', event: 'INSERT', table: 'secret_messages' }, heard)
          .on('postgres_changes', { schema: 'public', event: '*', table: 'secret_chats' }, heard)
          .subscribe(status => status === 'SUBSCRIBED' && heard())
      }
      void leaving.then(join)
      const stopAsking = every(SYNC_MS, heard)
      return () => {
        over = true
        stopAsking()
        if (channel) leaving = db.removeChannel(channel).catch(() => {})
      }
    },
  }
}

export type SecretTransport = ReturnType<typeof makeTransport>
