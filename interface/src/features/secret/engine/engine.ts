import { base64ToBytes } from '@/lib/crypto/bytes'
import { isHere, watchHere } from '@/lib/here'
import { keepSame } from '@/lib/messenger/same-fields'
import { readsBlocked, watchReadsGate } from '@/lib/reads-gate'
import { createStore } from '@/lib/store'
import { boundedWait } from '@/lib/timers'
import { createAttachments, createViews } from './attachments'
import { sealAside } from './files'
import { type Changed, createHeld } from './held'
import { type createLead, type Lead, SecretUnavailable } from './lead'
import { type MessageKind, TEXT_LIMIT } from './payload'
import { chatFingerprint, type Fingerprint, newMessageId } from './protocol'
import { countAnew, receive, withDeleted } from './receiving'
import type { SecretChat, SecretChatRow, SecretEntry, SecretMessage } from './records'
import { createPost, sealMessage, withOne } from './sending'
import { createChats, isRequest } from './syncing'
import type { SecretBody, SecretTransport } from './transport'
import { fileReference, type SecretVault } from './vault'

/** 20 MiB. */
export const FILE_LIMIT = 20_971_520

export class FileTooLarge extends Error {
  override name = 'FileTooLarge'
  constructor() {
    super('file_too_large')
  }
}

export type FileToSend = {
  bytes: Uint8Array<ArrayBuffer>
  kind: Extract<MessageKind, 'photo' | 'voice' | 'file'>
  mime: string
  name?: string
  width?: number
  height?: number
  durationMs?: number
  text?: string
}

/** What tabs tell each other. */
type News = {
  changed?: Changed
  rows?: readonly SecretChatRow[]
  wantsRows?: true
  gaveWay?: readonly [id: string, to: string]
}

type Options = {
  vault: SecretVault
  transport: SecretTransport
  lead(work: Parameters<typeof createLead>[1]): Lead
}

/** How long a tab that lets go waits for what it is sending. */
const LAST_SENDS_MS = 5000

/** The secret chats of one person in this tab. */
export async function createEngine({ vault, transport, lead: queue }: Options) {
  const { me } = transport
  const entries = createStore<readonly SecretEntry[]>([])
  let serverRows: readonly SecretChatRow[] = []
  let focused: string | null = null
  let stopWatching = () => {}
  /** This tab runs the chats, and knows better than the others. */
  let leads = false

  const looks = (chat: string) => focused === chat && isHere() && !readsBlocked()

  function show() {
    const timeOf = (entry: SecretEntry) =>
      entry.kind === 'here' ? (entry.chat.lastAt ?? entry.chat.createdAt) : Date.parse(entry.row.created_at)
    const others = serverRows.filter(({ id, state }) => state !== 'closed' && !held.chats.has(id))
    const all: SecretEntry[] = [
      ...[...held.chats.values()].map(chat => ({ id: chat.id, kind: 'here' as const, chat })),
      ...others.map(row => ({
        id: row.id,
        kind: isRequest(row) && row.peer === me ? ('request' as const) : ('elsewhere' as const),
        row,
      })),
    ]
    all.sort((one, other) => timeOf(other) - timeOf(one))
    entries.set(keepSame(entries.get(), all))
  }

  let lead: Lead
  const tell = (news: News) => lead.tell(news)
  const held = createHeld(vault, { changed: show, tell: changed => tell({ changed }) })
  const rows = {
    get: () => serverRows,
    set(next: readonly SecretChatRow[]) {
      serverRows = keepSame(serverRows, next)
      tell({ rows: next })
      show()
    },
  }
  /** Own requests that gave way, and what took their place. */
  const replaced = new Map<string, string>()
  const gaveWay = (id: string, to: string) => {
    replaced.set(id, to)
    tell({ gaveWay: [id, to] })
  }
  const chats = createChats({ held, transport, rows, gaveWay })
  const post = createPost({ held, vault, transport })
  const attachments = createAttachments({ held, vault, transport })
  const views = createViews(vault)

  /** The server forgets only what is stored here. */
  async function take(chat: string, bodies: readonly SecretBody[]) {
    const files = await receive({ held, vault, looks }, chat, bodies)
    for (const message of files) void attachments.fetch(message)
    await transport.ack(bodies.map(({ id }) => id))
  }

  async function takeInbox() {
    const open = [...held.chats.values()].filter(({ ratchet }) => ratchet).map(({ id }) => id)
    const inbox = await transport.inbox(open)
    let taken = 0
    for (const id of open) {
      const bodies = inbox.bodies.filter(({ chat_id }) => chat_id === id)
      // One chat that can't be stored holds up no other.
      if (bodies.length)
        await take(id, bodies).then(
          () => ++taken,
          () => {},
        )
    }
    if (taken && inbox.more) again = true
  }

  async function syncOnce() {
    await chats.sync()
    await takeInbox()
    for (const id of held.chats.keys()) void post.sendMarks(id)
  }

  let syncing: Promise<void> | null = null
  let again = false
  /** One at a time; whoever asks meanwhile gets another one after it. */
  function sync(): Promise<void> {
    again = true
    syncing ??= (async () => {
      while (again) {
        again = false
        await syncOnce().catch(() => {})
      }
      syncing = null
    })()
    return syncing
  }

  /** What was on its way when the page closed: own messages were not sent, files are fetched anew. */
  async function settleLeft() {
    for (const { id: chat, underway = [] } of [...held.chats.values()]) {
      for (const id of underway) {
        const message = await vault.message(id)
        if (message?.mine === false && message.file && !message.file.local) void attachments.fetch(message)
        else await post.settle(chat, id, false)
      }
    }
  }

  async function markRead(id: string) {
    await held.change(id, async chat => {
      const unseen = (await held.read(id)).filter(({ mine, seen }) => !mine && !seen)
      if (!looks(id) || chat.state !== 'active' || (!unseen.length && !chat.unread)) return null
      const { read = [], deleted = [] } = chat.untold ?? {}
      const ids = unseen.map(message => message.id)
      return {
        chat: { unread: 0, untold: { read: [...read, ...ids], deleted } },
        messages: unseen.map(message => ({ ...message, seen: true })),
      }
    })
    await post.sendMarks(id)
  }

  await held.load()
  show()

  lead = queue({
    async begin() {
      leads = true
      await held.begin()
      show()
      await settleLeft()
      stopWatching = transport.watch(() => void sync())
      void sync()
      look()
    },
    async finish() {
      stopWatching()
      await boundedWait(post.idle(), LAST_SENDS_MS)
      await held.finish()
      leads = false
    },
    hear(said) {
      const { changed, rows: read, wantsRows, gaveWay } = said as News
      if (leads) {
        if (wantsRows) tell({ rows: serverRows })
        return
      }
      if (gaveWay) replaced.set(...gaveWay)
      if (changed) held.hear(changed)
      if (!read) return
      serverRows = keepSame(serverRows, read)
      show()
    },
  })

  /** Whoever looks at a chat runs it, and has read it. */
  function look() {
    const chat = focused
    if (chat && looks(chat))
      void lead
        .take()
        .then(() => markRead(chat))
        .catch(() => {})
  }
  const stopLooking = [watchHere(look), watchReadsGate(look)]

  async function write(chatId: string, fields: Pick<SecretMessage, 'kind' | 'text' | 'reply'>) {
    await lead.take()
    if (!held.chats.has(chatId)) throw new SecretUnavailable()
    const id = newMessageId()
    const message = { id, chat: chatId, mine: true, at: Date.now(), status: 'sending' as const, ...fields }
    await held.change(chatId, chat => sealMessage(chat, message))
    await post.sendMessage(chatId, id)
  }

  async function uploadAndSend(message: SecretMessage) {
    if (await attachments.upload(message)) await post.sendMessage(message.chat, message.id)
    else await post.settle(message.chat, message.id, false)
  }

  tell({ wantsRows: true })

  return {
    entries,
    sync,
    messages: held.messages,
    viewUrl: views.viewUrl,
    dropViews: views.dropViews,
    chat: (id: string) => held.chats.get(id) ?? null,
    replacement: (id: string) => replaced.get(id) ?? null,

    async start(peer: string) {
      await lead.take()
      const id = await chats.start(peer)
      void sync()
      return id
    },
    async accept(row: SecretChatRow) {
      await lead.take()
      const accepted = await chats.accept(row)
      void sync()
      return accepted
    },
    async close(id: string) {
      await lead.take()
      await chats.close(id)
    },
    async remove(id: string) {
      await lead.take()
      await chats.remove(id)
    },

    /** The chat that is open on the screen, or none. */
    focus(id: string | null) {
      focused = id
      look()
    },

    async sendText(chat: string, typed: string, reply?: string) {
      const text = typed.trim().slice(0, TEXT_LIMIT)
      if (text) await write(chat, { kind: 'text', text, reply })
    },
    sendScreenshotNotice: (chat: string) => write(chat, { kind: 'screenshot' }),

    async sendFile(chatId: string, { bytes, kind, text, ...about }: FileToSend) {
      if (bytes.length > FILE_LIMIT) throw new FileTooLarge()
      await lead.take()
      if (!held.chats.has(chatId)) throw new SecretUnavailable()
      const size = bytes.length
      const { data, key, nonce } = await sealAside(bytes)
      const id = newMessageId()
      const file = { ...about, path: '', key, nonce, size, local: fileReference(id) }
      const message: SecretMessage = {
        id,
        chat: chatId,
        mine: true,
        kind,
        text,
        at: Date.now(),
        file,
        status: 'sending',
      }
      await held.change(chatId, chat => ({
        chat: { underway: withOne(chat.underway, id), lastAt: Date.now() },
        messages: [message],
        files: [[id, data]],
      }))
      await uploadAndSend(message)
    },

    /** Tries again to send what has failed. */
    async retry(message: SecretMessage) {
      await lead.take()
      let toUpload: SecretMessage | undefined
      await held.changeMessage(message, (now, chat) => {
        if (now.status !== 'failed') return null
        if (!now.file || now.file.path) return sealMessage(chat, now)
        toUpload = { ...now, status: 'sending' }
        return { chat: { underway: withOne(chat.underway, now.id) }, messages: [toUpload] }
      })
      if (toUpload) await uploadAndSend(toUpload)
      else await post.sendMessage(message.chat, message.id)
    },

    async fetchFile(message: SecretMessage) {
      await lead.take()
      await attachments.fetch(message)
    },

    async deleteMessages(chatId: string, ids: readonly string[]) {
      await lead.take()
      await held.change(chatId, async chat => {
        const { read = [], deleted = [] } = chat.untold ?? {}
        const counted = await countAnew(held, chatId, { gone: ids })
        const underway = chat.underway?.filter(id => !ids.includes(id))
        const untold = { read, deleted: [...deleted, ...ids] }
        return { gone: ids, chat: { ...counted, underway, untold, deleted: withDeleted(chat, ids) } }
      })
      await post.sendMarks(chatId)
    },

    stop() {
      for (const stop of stopLooking) stop()
      views.dropViews()
      lead.end()
    },
  }
}

export type Engine = Awaited<ReturnType<typeof createEngine>>

/** Null until both keys are known. The initiator's goes first on both sides. */
export function fingerprintOf({ id, initiator, pub, peerPub }: SecretChat): Fingerprint | null {
  if (!peerPub) return null
  const [first, second] = initiator ? [pub, peerPub] : [peerPub, pub]
  return chatFingerprint(id, base64ToBytes(first), base64ToBytes(second))
}
