import type { MessageKind, SecretFileMeta } from './payload'
import type { RatchetState } from './protocol'

/** What the other person must still be told, without being sealed yet: each seal uses up a number. */
export type Untold = { read: string[]; deleted: string[] }

/** A chat that lives on this device. */
export type SecretChat = {
  id: string
  peer: string
  initiator: boolean
  /** Empty once the chat is closed. */
  sec: string
  pub: string
  peerPub: string | null
  ratchet: RatchetState | null
  state: 'requested' | 'active' | 'closed'
  createdAt: number
  unread: number
  lastText?: string
  lastAt?: number
  closedByPeer?: boolean
  /** The other person's request that takes the place of this one. */
  givesWayTo?: string
  /** Messages that were being sent or downloaded, in case the page closes meanwhile. */
  underway?: string[]
  untold?: Untold
  /** The read mark or deletion that the server hasn't taken yet. */
  mark?: string
  /** Numbers used up since the server last took a body: too many, and the other side can't follow. */
  unheard?: number
  /** The latest deleted messages, which may still arrive once more. */
  deleted?: string[]
  /** Sealed files that nobody fetches any more, until the server has let go of them. */
  unneeded?: string[]
}

/**
 * A key pair whose chat the server was asked for. Should the answer be lost, the server's row with the public half is
 * this device's chat.
 */
export type AskedChat = { id: string; state: 'asked'; sec: string; pub: string; createdAt: number }

export type HeldFile = SecretFileMeta & {
  /** Names the sealed copy in the vault. */
  local?: string
  /** The last download failed. */
  failed?: boolean
}

export type SecretMessage = {
  id: string
  chat: string
  mine: boolean
  kind: MessageKind
  text?: string
  at: number
  reply?: string
  file?: HeldFile
  status: 'sending' | 'sent' | 'failed' | 'read'
  seen?: boolean
  /** As it was sealed, with its number, until the server has taken it. */
  sealed?: { body: string; n: number }
}

/** A row of the server's, as far as it can be trusted. */
export type SecretChatRow = {
  id: string
  initiator: string | null
  peer: string | null
  initiator_key: string
  peer_key: string | null
  state: 'requested' | 'active' | 'closed'
  created_at: string
  closed_by: string | null
}

export type SecretEntry = { id: string } & (
  | { kind: 'here'; chat: SecretChat }
  /** Somebody asks, and this device may accept. */
  | { kind: 'request'; row: SecretChatRow }
  /** It lives on another device of this person. */
  | { kind: 'elsewhere'; row: SecretChatRow }
)

/** In the order in which a chat shows them, equal on both sides. */
export const inOrder = (one: SecretMessage, other: SecretMessage) =>
  one.at - other.at || (one.id < other.id ? -1 : 1)
