import { createStore, type Readable, type Store } from '@/lib/store'
import { SecretUnavailable } from './lead'
import { type AskedChat, inOrder, type SecretChat, type SecretMessage } from './records'
import type { Changes, SecretVault } from './vault'

// The chats of this device as every tab sees them. What changes them runs one after the other, and first on the disk:
// until then the chat in memory, with its ratchet, is the old one.

type Messages = readonly SecretMessage[]
type List = {
  store: Store<Messages | null>
  filled: Promise<void>
  views: number
  /** Changed while it was being read. */
  missed: Set<string>
}

/** What other tabs read anew. */
export type Changed = { chats: boolean; messages: string[]; emptied: string[] }

/** What becomes of a chat, and of what belongs to it. */
export type Step = Omit<Changes, 'chats' | 'goneChats' | 'emptied'> & { chat?: Partial<SecretChat> }

function placed(list: Messages, id: string, message: SecretMessage | null): Messages {
  const others = list.filter(each => each.id !== id)
  if (!message) return others.length === list.length ? list : others
  const at = others.findIndex(each => inOrder(message, each) < 0)
  return others.toSpliced(at < 0 ? others.length : at, 0, message)
}

export function createHeld(
  vault: SecretVault,
  { changed, tell }: { changed(): void; tell(news: Changed): void },
) {
  const chats = new Map<string, SecretChat>()
  /** By the public half of their keys. */
  const asked = new Map<string, AskedChat>()
  const lists = new Map<string, List>()
  let open = false
  /** Hears what another tab changes; the tab that runs the chats must not read over its own. */
  let follows = true
  let line: Promise<unknown> = Promise.resolve()
  let hearing = Promise.resolve()

  /** One after the other, and only while this tab runs the chats. */
  function inLine<T>(work: () => Promise<T>): Promise<T> {
    const turn = line.then(() => {
      if (!open) throw new SecretUnavailable()
      return work()
    })
    line = turn.catch(() => {})
    return turn
  }

  async function load() {
    const all = await vault.all()
    chats.clear()
    asked.clear()
    for (const chat of all) {
      if (chat.state === 'asked') asked.set(chat.pub, chat)
      else chats.set(chat.id, chat)
    }
  }

  function place(chat: string, id: string, message: SecretMessage | null) {
    const list = lists.get(chat)
    if (!list) return
    const now = list.store.get()
    if (now) list.store.set(placed(now, id, message))
    else list.missed.add(id)
  }

  async function fill(chat: string, list: List) {
    let read: Messages = await vault.messages(chat)
    while (list.missed.size) {
      const ids = [...list.missed]
      list.missed.clear()
      for (const id of ids) read = placed(read, id, await vault.message(id))
    }
    list.store.set(read)
  }

  /** Stores it all, and only then shows it. */
  async function commit(changes: Changes) {
    await vault.write(changes)
    const { chats: put = [], goneChats = [], messages = [], gone = [], emptied = [] } = changes
    for (const id of goneChats) {
      chats.delete(id)
      for (const pair of [...asked.values()]) if (pair.id === id) asked.delete(pair.pub)
    }
    for (const chat of put) {
      if (chat.state === 'asked') asked.set(chat.pub, chat)
      else chats.set(chat.id, chat)
    }
    for (const chat of emptied) lists.get(chat)?.store.set([])
    for (const id of gone) for (const chat of lists.keys()) place(chat, id, null)
    for (const message of messages) place(message.chat, message.id, message)
    const ids = [...messages.map(({ id }) => id), ...gone]
    tell({ chats: put.length + goneChats.length > 0, messages: ids, emptied: [...emptied] })
    changed()
  }

  async function readAnew({ chats: anew, messages, emptied }: Changed) {
    if (anew) await load()
    for (const chat of emptied) lists.get(chat)?.store.set([])
    for (const id of lists.size ? messages : []) {
      const message = await vault.message(id)
      for (const chat of lists.keys()) place(chat, id, message?.chat === chat ? message : null)
    }
    changed()
  }

  const change = (id: string, step: (chat: SecretChat) => Promise<Step | null> | Step | null) =>
    inLine(async () => {
      const chat = chats.get(id)
      const next = chat && (await step(chat))
      if (!chat || !next) return
      const { chat: fields, ...rest } = next
      await commit({ ...rest, chats: fields ? [{ ...chat, ...fields }] : [] })
    })

  return {
    chats,
    asked,
    inLine,
    commit,
    /** Changes a chat that is held, by what it is when its turn comes. */
    change,
    /** The same for one of its messages, unless it has been deleted. */
    changeMessage: (
      { id, chat: chatId }: SecretMessage,
      step: (message: SecretMessage, chat: SecretChat) => Step | null,
    ) =>
      change(chatId, async chat => {
        const message = await vault.message(id)
        return message && step(message, chat)
      }),
    /** Reads what another tab has left. */
    load,
    async begin() {
      follows = false
      await hearing
      await load()
      // What the other tab changed last may not have been heard, and nothing older may be stored over it.
      for (const [chat, list] of lists) {
        await list.filled
        list.store.set(await vault.messages(chat))
      }
      open = true
    },
    async finish() {
      open = false
      await line
      follows = true
    },
    /** Another tab has changed it. */
    hear(news: Changed) {
      if (!follows) return
      hearing = hearing.then(() => readAnew(news)).catch(() => {})
    },
    /** The messages of a chat as a view shows them, null until they are read; the answer's `close` ends it. */
    messages(chat: string): { list: Readable<Messages | null>; close(): void } {
      let list = lists.get(chat)
      if (!list) {
        list = {
          store: createStore<Messages | null>(null),
          filled: Promise.resolve(),
          views: 0,
          missed: new Set(),
        }
        lists.set(chat, list)
        list.filled = fill(chat, list).catch(() => {})
      }
      const shown = list
      shown.views += 1
      return {
        list: shown.store,
        close() {
          shown.views -= 1
          if (!shown.views && lists.get(chat) === shown) lists.delete(chat)
        },
      }
    },
    /** Those that a view shows needn't be opened again. */
    read: async (chat: string): Promise<Messages> => lists.get(chat)?.store.get() ?? vault.messages(chat),
  }
}

export type Held = ReturnType<typeof createHeld>
