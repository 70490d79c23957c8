/*
 * Typed access to the server functions behind moderation. `read` fetches rows and `act` carries
 * out a deed; both go through `call`, which turns a missing client or a returned error into a
 * rejection. The row types describe what is expected and are not checked at run time.
 */
import { backendClient } from '@/lib/backend/client'

// What the server lets staff ask. Its functions are called past the messenger, which no demo has to know of.

export type Report = {
  id: string
  reason: string
  created_at: string
  /**
   * Here and below, `?` together with `null` allows a missing key as well as an explicit null, so
   * a check has to cover both.
   */
  reported_user_id?: string | null
  reported_name?: string | null
  reported_velmo_id?: string | null
  conversation_id?: string | null
  conversation_kind?: 'dm' | 'group' | 'channel' | null
  conversation_title?: string | null
  message_id?: string | null
  message_type?: string | null
  /** All that it says. */
  message_body?: string | null
  message_stickers?: string[] | null
  details?: string | null
  same_subject: number
  /** What holds at present, whoever did it. */
  removed?: boolean
  banned_until?: string | null
  frozen?: boolean
}

export type Person = {
  id: string
  display_name: string
  velmo_id: string
  created_at: string
  messages: number
  banned_until?: string | null
}

/** A group or channel as staff see it. */
export type Place = {
  kind: string
  title?: string | null
  handle?: string | null
  is_public: boolean
  members: number
  adult: boolean
  adult_locked?: boolean
  feed_blocked: boolean
  frozen: boolean
}

/**
 * Here the place is identified by `id`, in `Removals` by `conversation_id`.
 */
export type FoundPlace = Place & { id: string }

export type Removals = Place & {
  conversation_id: string
  staff_removed: boolean
  bans: number
  kicks: number
  open_reports: number
  last_at: string
  last_reason?: string | null
}

export type Post = {
  id: string
  sender_name?: string | null
  sender_velmo_id?: string | null
  created_at: string
  body?: string | null
  message_type?: string | null
  stickers?: string[] | null
}

/**
 * Ties the name of each readable function to its rows: `read` accepts these names alone and takes
 * its result type from here.
 */
type Answers = {
  mod_open_reports: Report[]
  mod_report_media: EvidenceRow[]
  mod_report_context: ContextRow[]
  mod_find_people: Person[]
  mod_find_conversations: FoundPlace[]
  mod_removals: Removals[]
  mod_peek: Post[]
}

export type EvidenceRow = {
  storage_path?: string | null
  poster_path?: string | null
  mime?: string | null
  file_name?: string | null
}

/**
 * One row carries the message and the path of a file; the file's fields may all be absent.
 */
export type ContextRow = EvidenceRow & {
  message_id: string
  message_type?: string | null
  body?: string | null
  stickers?: string[] | null
  created_at: string
}

/**
 * None of these names is a key of `Answers`, so the compiler refuses a deed passed to `read`.
 */
export type Deed =
  | 'mod_resolve'
  | 'mod_delete_message'
  | 'mod_restore_message'
  | 'mod_erase_message'
  | 'mod_ban'
  | 'mod_ban_forever'
  | 'mod_unban'
  | 'mod_wipe_user'
  | 'mod_freeze'
  | 'mod_delete_conversation'
  | 'mod_set_rating'
  | 'mod_feed_block'

async function call(name: string, given: object): Promise<unknown> {
  if (!backendClient) throw new Error('moderation: нет сервера')
  const { data, error } = await backendClient.rpc(name, given)
  // The client reports a failure as a value; without this throw it would look like an empty
  // answer.
  if (error) throw error
  return data
}

/**
 * A null answer becomes an empty list, so callers can go through the rows without a check. The
 * cast is a promise to the compiler only.
 */
export const read = async <Name extends keyof Answers>(name: Name, given: object) =>
  ((await call(name, given)) ?? []) as Answers[Name]

/**
 * Unlike `read`, it leaves the answer untyped and a null stays null.
 */
export const act = (deed: Deed, given: object) => call(deed, given)
