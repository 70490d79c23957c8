import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import type {
  FileToSend,
  PhotoToSend,
  UploadHooks,
  VideoToSend,
  VoiceToSend,
} from '@/lib/messenger/records/outgoing'

export interface MediaApi {
  /** Up to ten photos, nine with a caption. `onUploaded` gets the number that has arrived so far. */
  sendAlbum: (
    conversationId: string,
    photos: PhotoToSend[],
    caption: string,
    replyToId?: string | null,
    topicId?: string | null,
    onUploaded?: (count: number) => void,
    effect?: string | null,
    hooks?: UploadHooks,
  ) => Promise<MessageView>
  /** `key`: the attachment's `path`, or its `url` when it has none. */
  replaceMessagePhoto: (messageId: string, key: string, photo: PhotoToSend) => Promise<Attachment>
  removeMessagePhoto: (messageId: string, key: string) => Promise<void>
  sendPhoto: (
    conversationId: string,
    photo: PhotoToSend,
    replyToId?: string | null,
    topicId?: string | null,
    hooks?: UploadHooks,
  ) => Promise<MessageView>
  /** Remembers where a forwarded copy came from. */
  setForwardLink: (copyId: string, sourceId: string) => Promise<void>
  /**
   * A comment that goes out with the next forward; an empty one takes it back. False: the server can't, send it as a
   * message.
   */
  stageForwardComment: (conversationId: string, comment: string) => Promise<boolean>
  /** The channel post that a message was forwarded from. */
  forwardLink: (messageId: string) => Promise<{ handle: string; post: string | null } | null>
  forwardMessage: (
    message: MessageView,
    conversationId: string,
    authorName?: string | null,
    topicId?: string | null,
    hideAuthor?: boolean,
  ) => Promise<MessageView>
  sendVoice: (
    conversationId: string,
    voice: VoiceToSend,
    replyToId?: string | null,
    topicId?: string | null,
    hooks?: UploadHooks,
  ) => Promise<MessageView>
  sendVideo: (
    conversationId: string,
    video: VideoToSend,
    caption: string,
    replyToId?: string | null,
    hooks?: UploadHooks,
    topicId?: string | null,
  ) => Promise<MessageView>
  sendFile: (
    conversationId: string,
    file: FileToSend,
    replyToId?: string | null,
    hooks?: UploadHooks,
    topicId?: string | null,
  ) => Promise<MessageView>
  /** Id of the message that holds the stored file, as `onMaking` named it. */
  messageWithFile: (file: string) => Promise<string | null>
}
