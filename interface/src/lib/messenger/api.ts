import type { AccountApi } from './areas/account'
import type { AdminApi } from './areas/admin'
import type { BotsApi } from './areas/bots'
import type { CallsApi } from './areas/calls'
import type { ChannelsApi } from './areas/channels'
import type { ChatImportApi } from './areas/chatImport'
import type { CommentsApi } from './areas/comments'
import type { ConversationsApi } from './areas/conversations'
import type { FoldersApi } from './areas/folders'
import type { GamesApi } from './areas/games'
import type { GifsApi } from './areas/gifs'
import type { InvitesApi } from './areas/invites'
import type { MediaApi } from './areas/media'
import type { MessagesApi } from './areas/messages'
import type { MessageTranslateApi } from './areas/messageTranslate'
import type { PeopleApi } from './areas/people'
import type { PinsApi } from './areas/pins'
import type { PollsApi } from './areas/polls'
import type { PostQueueApi } from './areas/postQueue'
import type { PrivacyApi } from './areas/privacy'
import type { ScheduledApi } from './areas/scheduled'
import type { SkyApi } from './areas/sky'
import type { StickersApi } from './areas/stickers'
import type { StoriesApi } from './areas/stories'
import type { TopicsApi } from './areas/topics'
import type { TranscriptsApi } from './areas/transcripts'
import type { TranslationsApi } from './areas/translations'
import type { TypingApi } from './areas/typing'

/** Each area's operations and records stand in the file of its name under `areas/`. */
export interface Areas {
  conversations: ConversationsApi
  messages: MessagesApi
  media: MediaApi
  typing: TypingApi
  comments: CommentsApi
  pins: PinsApi
  translations: TranslationsApi
  topics: TopicsApi
  channels: ChannelsApi
  postQueue: PostQueueApi
  scheduled: ScheduledApi
  admin: AdminApi
  invites: InvitesApi
  people: PeopleApi
  account: AccountApi
  stories: StoriesApi
  sky: SkyApi
  calls: CallsApi
  transcripts: TranscriptsApi
  messageTranslate: MessageTranslateApi
  games: GamesApi
  stickers: StickersApi
  gifs: GifsApi
  folders: FoldersApi
  polls: PollsApi
  privacy: PrivacyApi
  chatImport: ChatImportApi
  bots: BotsApi
}

/**
 * The one way to chats, people and calls. Fields that end in `At` are ISO times in UTC. Operations fail with the
 * server's own error, unwrapped: its `code` and `message` choose the text and decide on a retry.
 */
export interface MessengerApi
  extends ConversationsApi,
    MessagesApi,
    MediaApi,
    TypingApi,
    CommentsApi,
    PinsApi,
    TranslationsApi,
    TopicsApi,
    ChannelsApi,
    PostQueueApi,
    ScheduledApi,
    AdminApi,
    InvitesApi,
    PeopleApi,
    AccountApi,
    StoriesApi,
    SkyApi,
    CallsApi,
    TranscriptsApi,
    MessageTranslateApi,
    GamesApi,
    StickersApi,
    GifsApi,
    FoldersApi,
    PollsApi,
    PrivacyApi,
    ChatImportApi,
    BotsApi {
  mode: 'online' | 'demo'
  /** Stands in while nobody is signed in: empty, and nothing it answers is kept. */
  placeholder?: boolean
}
