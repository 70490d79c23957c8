export type ConversationKind = 'dm' | 'group' | 'channel'

export type MemberRole = 'owner' | 'admin' | 'member'

export type AdminRight = 'post' | 'edit' | 'delete' | 'invite' | 'members' | 'info' | 'pin' | 'admins'

type Conversation = {
  id: string
  kind: ConversationKind
  title: string
  /** The title before the person's own name for the contact took its place. Only the page sets it. */
  originalTitle?: string
  preview: string
  avatarColor: string
  avatarUrl?: string
  /** Id of the avatar's decoration. */
  decoration?: string | null
  muted: boolean
  initials: string
  unread: number
  updatedAt: string
  membersCount: number
  /** The other person of a direct chat; none in one's own chat and when that account is gone. */
  peerId?: string
  /** One's own chat. Only the backend tells; where it is absent, a direct chat without `peerId` is one's own. */
  selfChat?: boolean
  peerKivId?: string
  peerLastSeenAt?: string | null
  /** Absent: nobody has said that one may not write. */
  canPost?: boolean
}

/** A chat in the list. */
export type ConversationRow = Conversation & {
  /** Type of the last message: "text", "sticker", "system" or the kind of its media. */
  previewType?: string
  /** None when the last message is one's own. */
  previewAuthor?: string
  previewMine: boolean
  previewRead?: boolean
  /** When the last message deletes itself. */
  previewEndsAt?: string
  pinned: boolean
  archived: boolean
  peerIsBot?: boolean
  /** Absent in direct chats, and where the server doesn't say. */
  myRole?: MemberRole
  /** Only from the demo. */
  myReadAt?: string | null
}

/** An opened conversation. In a direct chat most of the optional fields are absent. */
export type ConversationView = Conversation & {
  handle?: string
  description?: string
  adminsCount?: number
  commentsOff?: boolean
  /** The staff have closed it: it is read, and nobody writes. Only from the backend. */
  frozen?: boolean
  suggestionsOn?: boolean
  topicsOn?: boolean
  inFeed?: boolean
  /** Null: the channel has named none. */
  language?: string | null
  isPublic?: boolean
  adult?: boolean
  /** Absent in the demo's direct chats; screens that manage ask whether it is exactly false. */
  canManage?: boolean
  myRole?: MemberRole
  /** An admin with null has every right. Only from the backend. */
  myRights?: AdminRight[] | null
  /** Messages are translated on the server. Only from the backend. */
  translate?: boolean
  /** How far somebody else has read. Only from the backend. */
  peerReadAt?: string | null
  myReadAt?: string | null
  /** Only from the demo, as the next two. */
  pinned?: boolean
  archived?: boolean
  peerIsBot?: boolean
}
