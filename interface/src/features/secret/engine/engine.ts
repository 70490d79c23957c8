import { isHere, watchHere } from '@/lib/here'
import { keepSame } from '@/lib/messenger/same-fields'
import { readsBlocked, watchReadsGate } from '@/lib/reads-gate'
import { createStore } from '@/lib/store'
import { boundedWait } from '@/lib/timers'
import { createAttachments, createViews } from './attachments'
import { entriesOf } from './entries'
import { type Changed, createHeld } from './held'
import type { createLead, Lead } from './lead'
import { receive } from './receiving'
import type { SecretChatRow, SecretEntry } from './records'
import { createPost } from './sending'
import { createChats } from './syncing'
import type { SecretBody, SecretTransport } from './transport'
import type { SecretVault } from './vault'
import { createWriting } from './writing'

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
  /** Whether the person lets others know what they have read. */
  receipts?(): boolean
}

/** How long a tab that lets go waits for what it is sending. */
const LAST_SENDS_MS = 5000

/** The secret chats of one person in this tab. */
export async function createEngine({ vault, transport, lead: queue, receipts = () => true }: Options) {
  const { me } = transport
  const entries = createStore<readonly SecretEntry[]>([])
  let serverRows: readonly SecretChatRow[] = []
  let focused: string | null = null
  let stopWatching = () => {}
  /** This tab runs the chats, and knows better than the others. */
  let leads = false
  /** What the person has asked for and isn't done yet. */
  const working = new Set<Promise<unknown>>()

  const looks = (chat: string) => focused === chat && isHere() && !readsBlocked()

  const show = () => entries.set(keepSame(entries.get(), entriesOf(held.chats, serverRows, me)))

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
  const writing = createWriting({ held, post, attachments })

  /** The server forgets only what is stored here. */
  async function take(chat: string, bodies: readonly SecretBody[]) {
    const wanted = await receive({ held, vault, looks, receipts }, chat, bodies)
    for (const message of wanted) void attachments.fetch(message)
    void attachments.clear(chat)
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
    for (const id of held.chats.keys()) {
      void post.sendMarks(id)
      void attachments.clear(id)
    }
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
        // With a full disk the chats must run all the same, or nothing in them could be deleted.
        else await post.settle(chat, id, false).catch(() => {})
      }
    }
  }

  async function markRead(id: string) {
    await held.change(id, async chat => {
      const unseen = (await held.read(id)).filter(({ mine, seen }) => !mine && !seen)
      if (!looks(id) || chat.state !== 'active' || (!unseen.length && !chat.unread)) return null
      const { read = [], deleted = [] } = chat.untold ?? {}
      const ids = receipts() ? unseen.map(message => message.id) : []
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
      await boundedWait(Promise.allSettled([...working, post.idle()]), LAST_SENDS_MS)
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

  tell({ wantsRows: true })

  /** Done by whichever tab runs the chats: that is this one now. */
  const led =
    <Given extends unknown[], Answer>(work: (...given: Given) => Promise<Answer>) =>
    async (...given: Given) => {
      await lead.take()
      const running = work(...given)
      working.add(running)
      return running.finally(() => working.delete(running))
    }
  async function thenSync<T>(work: Promise<T>): Promise<T> {
    const answer = await work
    void sync()
    return answer
  }

  return {
    entries,
    sync,
    messages: held.messages,
    ...views,
    chat: (id: string) => held.chats.get(id) ?? null,
    replacement: (id: string) => replaced.get(id) ?? null,

    start: led((peer: string) => thenSync(chats.start(peer))),
    accept: led((row: SecretChatRow) => thenSync(chats.accept(row))),
    close: led(chats.close),
    remove: led(chats.remove),

    /** The chat that is open on the screen, or none. */
    focus(id: string | null) {
      focused = id
      look()
    },

    sendText: led(writing.sendText),
    sendFile: led(writing.sendFile),
    sendScreenshotNotice: led(writing.sendScreenshotNotice),
    retry: led(writing.retry),
    deleteMessages: led(writing.deleteMessages),
    fetchFile: led(attachments.fetch),

    stop() {
      for (const stop of stopLooking) stop()
      views.dropViews()
      lead.end()
    },
  }
}

export type Engine = Awaited<ReturnType<typeof createEngine>>
