import { type BackendClient, backendClient } from '@/lib/backend/client'
import { config } from '@/lib/config'
import { keepHere } from '@/lib/storage/keep-here'
import { type Readable, until } from '@/lib/store'
import { later } from '@/lib/timers'
import { authState } from '@/providers/auth/state'
import { forgetTyped } from './conversation/typed'
import { createEngine, type Engine } from './engine/engine'
import { createLead, SecretUnavailable } from './engine/lead'
import type { SecretChatRow, SecretMessage } from './engine/records'
import { makeRelay } from './engine/relay'
import { makeTransport, type SecretTransport } from './engine/transport'
import { openVault, wipeVault } from './engine/vault'
import type { FileToSend } from './engine/writing'
import { secretState, stopped } from './state'
import { secretSupported } from './supported'

// The secret chats of whoever is signed in, for all views of this page.

const AGAIN_MS = 60_000

let user: string | null = null
let engine: Engine | null = null
let stopWaiting = () => {}
/** Whatever was being opened for an earlier one is let go. */
let latest = 0
/** The chat on the screen, also while the engine starts. */
let focused: string | null = null

function transportOf(userId: string, db: BackendClient | null): SecretTransport | null {
  if (db) return makeTransport(db, userId)
  return import.meta.env.VELMO_SECRET_RELAY ? makeRelay(config.secretRelay, userId) : null
}

function stop() {
  latest += 1
  stopWaiting()
  engine?.stop()
  engine = null
}

/** The key store or the disk may be silent for a moment, and the chats are still there. */
function tryLater(userId: string) {
  stop()
  secretState.set({ ...stopped, supported: true, failed: true })
  stopWaiting = later(AGAIN_MS, () => void open(userId))
}

/** Until the server's profile is known it may be switched off. */
function tellsReads(userId: string) {
  const { profile } = authState.get()
  return profile?.id === userId && (profile.sendReadReceipts ?? !backendClient)
}

async function open(userId: string) {
  const mine = latest
  const isCurrent = () => latest === mine
  try {
    const vault = await openVault(userId)
    const made = await createEngine({
      vault,
      transport: transportOf(userId, backendClient)!,
      lead: work => createLead(`velmo-secret-${userId}`, work),
      receipts: () => tellsReads(userId),
    })
    if (!isCurrent()) return made.stop()
    engine = made
    const show = () => {
      if (engine !== made) return
      secretState.set({ ready: true, supported: true, failed: false, userId, entries: made.entries.get() })
      if (made.entries.get().some(({ kind }) => kind === 'here')) keepHere()
    }
    made.entries.subscribe(show)
    show()
    made.focus(focused)
    vault.onClosed(() => {
      if (engine === made) tryLater(userId)
    })
  } catch {
    if (isCurrent()) tryLater(userId)
  }
}

/** Runs the chats of that person from now on, or nobody's. */
export function startSecret(userId: string | null) {
  if (userId === user) return
  stop()
  user = userId
  secretState.set({ ...stopped, supported: secretSupported() })
  if (userId && secretSupported()) void open(userId)
}

/**
 * Closes the person's chats for the others and wipes them from this device, side by side. `signedIn` is a client of
 * theirs, when the server can be reached.
 */
export async function forgetSecret(
  userId: string,
  signedIn: PromiseLike<BackendClient | null> = Promise.resolve(backendClient),
) {
  if (user === userId) startSecret(null)
  forgetTyped(userId)
  let closing: Promise<unknown> = Promise.resolve()
  const closeAll = async (chats: readonly string[]) => {
    const db = await signedIn
    const transport = transportOf(userId, db)
    await Promise.allSettled(chats.map(id => transport?.close(id)))
  }
  await wipeVault(userId, chats => {
    closing = closeAll(chats).catch(() => {})
  })
  await closing
}

function present(): Engine {
  if (!engine) throw new SecretUnavailable()
  return engine
}

/** What is asked for while the chats are being opened waits for them. */
async function running(): Promise<Engine> {
  await until(secretState, ({ ready, failed, supported }) => ready || failed || !supported)
  return present()
}

export const startSecretChat = async (peer: string) => (await running()).start(peer)
/** False: somebody was first, or it was taken back. */
export const acceptSecretChat = async (row: SecretChatRow) => (await running()).accept(row)
export const closeSecretChat = async (chat: string) => (await running()).close(chat)
export const removeSecretChat = async (chat: string) => (await running()).remove(chat)
/** The chat that took the place of an own request, when both had asked. */
export const secretReplacement = (chat: string) => engine?.replacement(chat) ?? null

export const sendSecretText = async (chat: string, text: string, reply?: string) =>
  (await running()).sendText(chat, text, reply)
export const sendSecretFile = async (chat: string, file: FileToSend) => (await running()).sendFile(chat, file)
export const sendScreenshotNotice = async (chat: string) => (await running()).sendScreenshotNotice(chat)
export const retrySecret = async (message: SecretMessage) => (await running()).retry(message)
export const deleteSecretMessages = async (chat: string, ids: readonly string[]) =>
  (await running()).deleteMessages(chat, ids)
export const fetchFile = async (message: SecretMessage) => (await running()).fetchFile(message)
export const viewUrl = async (message: SecretMessage) => (await running()).viewUrl(message)
export const dropViews = () => engine?.dropViews()

export function setFocusedSecret(chat: string | null) {
  focused = chat
  engine?.focus(chat)
}

/** The messages of a chat, null until they are read. */
export function openMessages(chat: string): {
  list: Readable<readonly SecretMessage[] | null>
  close(): void
} {
  return present().messages(chat)
}
