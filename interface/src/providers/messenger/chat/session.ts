import type { MessageChange, MessagePatch } from '@/lib/messenger/areas/messages'
import type { PollDraft } from '@/lib/messenger/areas/polls'
import type { TypingKind, Typist } from '@/lib/messenger/areas/typing'
import type { PickedPhoto } from '@/lib/messenger/open-chats'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import type { FileToSend, PhotoToSend, VideoToSend, VoiceToSend } from '@/lib/messenger/records/outgoing'

type ReplyTo = string | null

export type VideoPoster = NonNullable<VideoToSend['poster']>

/** What can be done in an open chat. These stay the same functions for as long as the chat is open. */
export type ChatOperations = {
  /** Shows the text at once. A failure stays in the list, to be sent again. */
  send: (
    text: string,
    replyToId?: ReplyTo,
    quote?: string | null,
    effect?: string | null,
    clientId?: string,
    stickers?: string[],
  ) => Promise<void>
  /** Fails when it could not be sent. */
  sendSticker: (stickerId: string, replyToId?: ReplyTo) => Promise<void>
  /** Fails, as the three below. */
  sendPoll: (draft: PollDraft, replyToId?: ReplyTo) => Promise<void>
  votePoll: (messageId: string, choices: number[]) => Promise<void>
  retractPollVote: (messageId: string) => Promise<void>
  closePoll: (messageId: string) => Promise<void>

  sendPhoto: (photo: PhotoToSend, replyToId?: ReplyTo) => Promise<void>
  /** Shows nothing before it is sent. Fails; with `explained` on the error the person has been told why. */
  sendAlbum: (
    photos: PhotoToSend[],
    caption: string,
    replyToId?: ReplyTo,
    onUploaded?: (count: number) => void,
  ) => Promise<void>
  /** Shows the photos at once, and prepares them meanwhile; this, films and files go out once `after` has ended. */
  sendAlbumQuick: (
    picked: PickedPhoto[],
    caption: string,
    replyToId: ReplyTo | undefined,
    prepare: (photo: PickedPhoto) => Promise<PhotoToSend>,
    effect?: string | null,
    after?: Promise<unknown>,
  ) => Promise<void>
  sendVoice: (voice: VoiceToSend, replyToId?: ReplyTo) => Promise<void>
  sendVideo: (
    video: VideoToSend,
    caption?: string,
    replyToId?: ReplyTo,
    poster?: Promise<VideoPoster | null | undefined>,
    after?: Promise<unknown>,
  ) => Promise<void>
  sendFile: (file: FileToSend, replyToId?: ReplyTo, after?: Promise<unknown>) => Promise<void>
  cancelUpload: (draftId: string) => void

  /** A failed message: whether it can be sent again. */
  canRetry: (message: MessageView) => boolean
  retry: (messageId: string) => Promise<void>
  /** What isn't sent yet goes out no more; what is on its way is deleted once it is there. */
  discard: (messageId: string) => void

  /** These five show the change at once, take it back when it is refused, and then fail. */
  edit: (messageId: string, text: string) => Promise<void>
  remove: (messageId: string) => Promise<void>
  hide: (messageIds: string[]) => Promise<void>
  /** `key`: the attachment's `path`, or its `url` when it has none. */
  replacePhoto: (messageId: string, key: string, photo: PhotoToSend) => Promise<void>
  removePhoto: (messageId: string, key: string) => Promise<void>
  toggleReaction: (messageId: string, emoji: string, stickerId?: string | null) => Promise<void>
  /** What becomes of messages, also of those that aren't shown. */
  onChanged: (listener: (changes: readonly (MessageChange | MessagePatch)[]) => void) => () => void
  /** The message is gone from then on. Only here: nobody else is told. */
  markExpiring: (messageId: string, expiresAt: string) => void

  /** The topic in which an answer to this message goes out; null: none, or the general one. */
  topicFor: (replyToId: ReplyTo) => string | null

  notifyTyping: () => void
  /** Recording something; without a kind, no longer. */
  notifyActivity: (kind?: TypingKind) => void

  refreshConversation: () => Promise<void>
  reloadMessages: () => void
  /** `force`: also right after a failure. */
  loadOlder: (force?: boolean) => Promise<void>
  /** Only where the messages stand around an old one. */
  loadNewer: () => Promise<void>
  /** Of very many messages the oldest go, until they are loaded again. Answers those that others still reply to. */
  letGoOldest: () => readonly MessageView[]
}

export type ChatSession = ChatOperations & {
  /** Oldest first; what is still being sent comes last. With the person's own names for others. */
  messages: readonly MessageView[]
  /** At first what the list knows of it. */
  conversation: ConversationView | null
  /** There is no such chat for me. */
  missing: boolean
  /** Nothing can be shown yet. */
  loading: boolean
  /** The newest messages could not be loaded, not at the second try either. */
  failed: boolean
  typing: readonly Typist[]
  hasOlder: boolean
  loadingOlder: boolean
  olderFailed: boolean
  /** The messages stand around an old one, and end before the newest. */
  hasNewer: boolean
  /** How many others have written since, further down than these reach. */
  arrivedBelow: number
  /** How far I had read when I came in. Undefined: not known yet; null: never. */
  entryReadAt?: string | null
}
