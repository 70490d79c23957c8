import { later } from '@/lib/timers'
import { onAccountLeft } from './account-scope'
import type { ChatEntry } from './cache/chats'
import { readChatKey } from './ids'
import type { MessageView } from './records/message'
import type { FileToSend, PhotoToSend, VideoToSend, VoiceToSend } from './records/outgoing'

const CHATS = 30
const MESSAGES = 200
const UPLOADS = 20
const RELEASE_AFTER_MS = 30_000

/** What was shown last of each chat, by `chatKey`; the one shown longest ago first. */
export const CHAT_CACHE = new Map<string, ChatEntry>()

/** On how many screens in front each chat is, by its id. */
export const OPEN = new Map<string, number>()

export type PickedPhoto = { uri: string; width?: number; height?: number }

/** What a media message that failed needs to be sent again. */
export type FailedUpload = { replyToId?: string | null } & (
  | { photo: PhotoToSend }
  | {
      album: {
        picked: PickedPhoto[]
        caption: string
        prepare: (photo: PickedPhoto) => Promise<PhotoToSend>
        effect?: string | null
      }
    }
  | { voice: VoiceToSend }
  | { video: VideoToSend; caption: string }
  | { file: FileToSend }
)

/** By draft id. */
export const FAILED_UPLOADS = new Map<string, FailedUpload>()

function dropOldest(table: Map<string, unknown>, limit: number) {
  for (const key of [...table.keys()].slice(0, Math.max(0, table.size - limit))) table.delete(key)
}

export function remember(chatKey: string, { messages, ...rest }: ChatEntry) {
  CHAT_CACHE.delete(chatKey)
  const latest = messages.length > MESSAGES ? messages.slice(-MESSAGES) : messages
  CHAT_CACHE.set(chatKey, { messages: latest, ...rest })
  dropOldest(CHAT_CACHE, CHATS)
}

export function keepFailed(draftId: string, upload: FailedUpload) {
  FAILED_UPLOADS.set(draftId, upload)
  dropOldest(FAILED_UPLOADS, UPLOADS)
}

/** After an import: what is kept has gaps, and joins on all the same. */
export function forgetShown(chatId: string) {
  for (const key of CHAT_CACHE.keys()) if (readChatKey(key).conversationId === chatId) CHAT_CACHE.delete(key)
}

onAccountLeft(() => {
  CHAT_CACHE.clear()
  FAILED_UPLOADS.clear()
})

/** Addresses that lead into the page's memory. */
function copiesOf({ attachment, attachments = [] }: Shown): Set<string> {
  const media = attachment ? [attachment, ...attachments] : attachments
  const addresses = media.flatMap(({ url, posterUrl = '', downloadUrl = '' }) => [
    url,
    posterUrl,
    downloadUrl,
  ])
  return new Set(addresses.filter(address => address.startsWith('blob:')))
}

type Shown = Pick<MessageView, 'attachment' | 'attachments'>

/** Frees the copies that a draft showed, a while later: pictures may still be fading over to the sent ones. */
export function releaseDraftMedia(draft: Shown, sent?: Shown) {
  const unused = copiesOf(draft)
  for (const address of sent ? copiesOf(sent) : []) unused.delete(address)
  if (!unused.size || typeof URL.revokeObjectURL !== 'function') return
  later(RELEASE_AFTER_MS, () => {
    for (const address of unused) URL.revokeObjectURL(address)
    const page = globalThis as { __velmoReleasedBlobs?: number }
    page.__velmoReleasedBlobs = (page.__velmoReleasedBlobs ?? 0) + unused.size
  })
}
