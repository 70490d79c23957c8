import { base64ToBytes, bytesToBase64 } from '@/lib/crypto/bytes'
import { nacl } from '@/lib/crypto/nacl'
import { secureRandomBytes } from '@/lib/crypto/random'
import { inTurn } from '@/lib/in-turn'
import { concat, fromUtf8, utf8 } from './protocol'
import { type AskedChat, inOrder, type SecretChat, type SecretMessage } from './records'
import { forgetVaultKey, type KeyPlace, openVaultKey, VaultError } from './vault-key'

// All that this device knows of its secret chats. There is no other copy: whatever is lost here is lost.

type Bytes = Uint8Array<ArrayBuffer>
type Store = 'meta' | 'chats' | 'messages' | 'files'
const STORES: Store[] = ['meta', 'chats', 'messages', 'files']

type MessageRow = { id: string; chat: string; at: number; blob: string }

/** What is stored together or not at all. */
export type Changes = {
  chats?: readonly (SecretChat | AskedChat)[]
  messages?: readonly SecretMessage[]
  /** Sealed files, by the message that has them. */
  files?: readonly (readonly [message: string, data: Bytes])[]
  /** Messages that go, with their files. */
  gone?: readonly string[]
  goneChats?: readonly string[]
  /** Chats that lose all their messages. */
  emptied?: readonly string[]
}

export type SecretVault = {
  userId: string
  /** Ends once all of it is on the disk. */
  write(changes: Changes): Promise<void>
  all(): Promise<(SecretChat | AskedChat)[]>
  /** In the order in which the chat shows them. */
  messages(chat: string): Promise<SecretMessage[]>
  message(id: string): Promise<SecretMessage | null>
  /** Those of them that are there. */
  some(ids: readonly string[]): Promise<SecretMessage[]>
  /** Also when it can't be opened. */
  holds(message: string): Promise<boolean>
  getFile(reference: string): Promise<Bytes | null>
  /** Hears when the database was closed from elsewhere: it was wiped, or the browser took it back. */
  onClosed(hear: () => void): void
  close(): void
}

const databaseOf = (userId: string) => `velmo-secret-${userId.replace(/[^A-Za-z0-9_-]/g, '_')}`

const FILE = 'idb:'
export const fileReference = (message: string) => `${FILE}${message}`

function openDatabase(userId: string): Promise<IDBDatabase> {
  if (!globalThis.indexedDB) throw new VaultError('no_keychain')
  return new Promise((done, fail) => {
    const asked = indexedDB.open(databaseOf(userId), 1)
    asked.onupgradeneeded = () => {
      const { result } = asked
      for (const name of STORES) {
        if (result.objectStoreNames.contains(name)) continue
        const made = result.createObjectStore(name, name === 'messages' ? { keyPath: 'id' } : undefined)
        if (name === 'messages') made.createIndex('chat', 'chat')
      }
    }
    asked.onsuccess = () => done(asked.result)
    asked.onerror = () => fail(asked.error)
  })
}

type Tables = Record<Store, IDBObjectStore>

/** Ends once the transaction has: with `strict` that means on the disk. */
function transact<T>(
  database: IDBDatabase,
  mode: 'readonly' | 'readwrite',
  work: (tables: Tables) => IDBRequest<T> | undefined,
): Promise<T> {
  return new Promise((done, fail) => {
    const transaction = database.transaction(STORES, mode, { durability: 'strict' })
    const tables = Object.fromEntries(STORES.map(name => [name, transaction.objectStore(name)])) as Tables
    let asked: IDBRequest<T> | undefined
    try {
      asked = work(tables)
    } catch (error) {
      // What was asked before would be stored by itself.
      transaction.abort()
      throw error
    }
    transaction.oncomplete = () => done(asked?.result as T)
    transaction.onabort = () =>
      fail(transaction.error ?? new DOMException('The vault took nothing', 'AbortError'))
  })
}

const keyPlace = (database: IDBDatabase): KeyPlace => ({
  read: name => transact(database, 'readonly', ({ meta }) => meta.get(name)),
  write: records =>
    transact(database, 'readwrite', ({ meta }) => {
      for (const [name, record] of Object.entries(records)) {
        if (record === undefined) meta.delete(name)
        else meta.put(record, name)
      }
    }),
  holdsChats: async () => (await transact(database, 'readonly', ({ chats }) => chats.count())) > 0,
  empty: () =>
    transact(database, 'readwrite', ({ chats, messages, files }) => {
      for (const table of [chats, messages, files]) table.clear()
    }),
})

const NONCE = 24

function sealer(key: Bytes) {
  return {
    seal(record: unknown): string {
      const nonce = secureRandomBytes(NONCE)
      return bytesToBase64(concat(nonce, nacl.secretbox(utf8(JSON.stringify(record)), nonce, key)))
    },
    /** Null: damaged, or sealed under another key. */
    unseal<T>(text: string | undefined): T | null {
      if (!text) return null
      try {
        const bytes = base64ToBytes(text)
        const plain = nacl.secretbox.open(bytes.subarray(NONCE), bytes.subarray(0, NONCE), key)
        return plain && JSON.parse(fromUtf8(plain))
      } catch {
        return null
      }
    },
  }
}

const present = <T>(records: (T | null)[]) => records.filter((record): record is T & {} => record !== null)

/** Deletes whatever `table` holds of a chat, with the files. */
function emptyChat({ messages, files }: Tables, chat: string) {
  const asked = messages.index('chat').getAllKeys(chat)
  asked.onsuccess = () => {
    for (const id of asked.result) for (const table of [messages, files]) table.delete(id)
  }
}

async function open(userId: string): Promise<SecretVault> {
  const database = await openDatabase(userId)
  let gone = false
  let closed = () => {}
  const forget = () => {
    gone = true
    opened.delete(userId)
    closed()
  }
  database.onclose = forget
  // Another tab wipes it, and waits until nobody has it open. That may come before there is a key.
  database.onversionchange = () => {
    database.close()
    forget()
  }
  // Two tabs would each make a key, and the second would take the place of the first.
  const key = await inTurn(`${databaseOf(userId)}:key`, () => openVaultKey(userId, keyPlace(database))).catch(
    error => {
      database.close()
      throw error
    },
  )
  const { seal, unseal } = sealer(key)

  const rowOf = (message: SecretMessage): MessageRow => ({
    id: message.id,
    chat: message.chat,
    at: message.at,
    blob: seal(message),
  })

  return {
    userId,
    write({ chats = [], messages = [], files = [], gone = [], goneChats = [], emptied = [] }) {
      const sealedChats = chats.map(chat => [chat.id, seal(chat)] as const)
      const rows = messages.map(rowOf)
      return transact(database, 'readwrite', tables => {
        for (const chat of emptied) emptyChat(tables, chat)
        for (const id of goneChats) tables.chats.delete(id)
        for (const id of gone) for (const table of [tables.messages, tables.files]) table.delete(id)
        for (const [id, text] of sealedChats) tables.chats.put(text, id)
        for (const row of rows) tables.messages.put(row)
        for (const [id, data] of files) tables.files.put(data, id)
      })
    },
    async all() {
      const texts = await transact<string[]>(database, 'readonly', ({ chats }) => chats.getAll())
      return present(texts.map(text => unseal<SecretChat | AskedChat>(text)))
    },
    async messages(chat) {
      const rows = await transact<MessageRow[]>(database, 'readonly', ({ messages }) =>
        messages.index('chat').getAll(chat),
      )
      return present(rows.map(({ blob }) => unseal<SecretMessage>(blob))).sort(inOrder)
    },
    async message(id) {
      const row = await transact<MessageRow | undefined>(database, 'readonly', ({ messages }) =>
        messages.get(id),
      )
      return unseal<SecretMessage>(row?.blob)
    },
    async some(ids) {
      const asked: IDBRequest<MessageRow | undefined>[] = []
      await transact(database, 'readonly', ({ messages }) => {
        for (const id of ids) asked.push(messages.get(id))
        return asked.at(-1)
      })
      return present(asked.map(({ result }) => unseal<SecretMessage>(result?.blob)))
    },
    holds: async id => (await transact(database, 'readonly', ({ messages }) => messages.count(id))) > 0,
    async getFile(reference) {
      if (!reference.startsWith(FILE)) return null
      const id = reference.slice(FILE.length)
      return (await transact<Bytes | undefined>(database, 'readonly', ({ files }) => files.get(id))) ?? null
    },
    onClosed(hear) {
      closed = hear
      if (gone) hear()
    },
    close() {
      database.close()
      opened.delete(userId)
    },
  }
}

const opened = new Map<string, Promise<SecretVault>>()

/** This page's one vault of that person. After a failure the next call tries again. */
export function openVault(userId: string): Promise<SecretVault> {
  const known = opened.get(userId)
  if (known) return known
  const opening = open(userId)
  opened.set(userId, opening)
  opening.catch(() => opened.get(userId) === opening && opened.delete(userId))
  return opening
}

/**
 * Empties and deletes the vault, and forgets its key. It takes no key to do so. `found` hears first which chats there
 * were.
 */
export async function wipeVault(userId: string, found: (chats: string[]) => void) {
  try {
    const database = await openDatabase(userId)
    try {
      const names = await transact(database, 'readonly', ({ chats }) => chats.getAllKeys())
      found(names.map(String))
      await transact(database, 'readwrite', tables => {
        for (const table of Object.values(tables)) table.clear()
      })
    } finally {
      database.close()
    }
  } catch {
    // What can't be read or emptied is deleted all the same.
  }
  await new Promise<void>(done => {
    const asked = indexedDB.deleteDatabase(databaseOf(userId))
    asked.onsuccess = asked.onerror = asked.onblocked = () => done()
  })
  await forgetVaultKey(userId)
}
