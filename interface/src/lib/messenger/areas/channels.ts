/** A public channel or group as one finds it. */
export type ChannelCard = {
  id: string
  handle: string
  kind: 'group' | 'channel'
  title: string
  description: string
  /** Only from the backend. */
  avatarUrl?: string
  subscribers: number
  joined: boolean
  canPost: boolean
  adult: boolean
  /** Nothing of it can be forwarded, copied or saved. */
  protected?: boolean
}

export type FeedCover = { path: string; url: string; previewPath?: string; previewUrl?: string }

export type FeedVideo = { posterId?: string; posterUrl?: string; durationMs?: number }

export type FeedReplier = { name: string; avatarUrl?: string; avatarColor?: string }

export type FeedReply = FeedReplier & { id: string; authorId: string; body: string; createdAt: string }

/** A channel post in the feed or in a channel's preview. */
export type FeedPost = {
  /** The message's id. */
  id: string
  conversationId: string
  handle: string
  title: string
  subscribers: number
  joined: boolean
  body: string
  /** "text", "image", "video", "sticker" … */
  kind: string
  createdAt: string
  views: number
  /** Addresses. */
  photos: string[]
  video?: FeedVideo
  /** Nothing of its channel can be forwarded, copied or saved. */
  protected?: boolean
  /** Absent on servers without likes, as all down to `repliers`. */
  likes?: number
  liked?: boolean
  /** Null: comments are off. */
  comments?: number | null
  reposts?: number
  topReply?: FeedReply
  repliers?: FeedReplier[]
  /** Only from the backend, as all that follow. */
  avatarUrl?: string
  cover?: FeedCover
  translation?: string | null
  badge?: string | null
  forwardComment?: string
  forwardedName?: string
  stickers?: string[]
}

/** How far a channel is on its way into the public feed. */
export type ChannelFeedState = {
  status: 'none' | 'pending' | 'approved' | 'rejected' | 'blocked'
  official: boolean
  inFeed: boolean
  /** Why a request was refused. */
  reason: string | null
  /** From when one may ask again. */
  retryAfter: string | null
  /** Posts taken out of the feed for violations. */
  strikes: number
  checklist: {
    posts: number
    needPosts: number
    days: number
    needDays: number
    hasDescription: boolean
    hasAvatar: boolean
  }
}

/** The status badge of a channel or of one's own profile, and the request for one. */
export type BadgeState = {
  badge: string | null
  request: {
    badge: string
    link: string
    note: string
    status: 'pending' | 'rejected'
    reason: string | null
    retryAfter: string | null
  } | null
  checklist:
    | { kind: 'channel'; inFeed: boolean }
    | {
        kind: 'profile'
        hasAvatar: boolean
        hasName: boolean
        hasBio: boolean
        days: number
        needDays: number
      }
}

export type ChannelStats = {
  /** Length of the time looked at. */
  days: number
  subscribers: number
  /** New subscribers in that time, as the next two. */
  joined: number
  posts: number
  views: number
  /** Average of the last ten posts. */
  reach: number
  /** `day` is "YYYY-MM-DD". */
  daily: { day: string; views: number }[]
  /** The most read posts. */
  top: {
    id: string
    at: string
    kind: string
    /** The first line. */
    text: string
    body: string
    /** Storage path. */
    photo: string | null
    cover?: FeedCover
    views: number
  }[]
}

/** A public channel of an outside messenger whose posts are copied here. */
export type ChannelMirror = {
  channel: string
  /** To be posted over there as proof. */
  code: string
  verified: boolean
  posted: number
  /** "not_public", "not_admin" … */
  error: string | null
}

export interface ChannelsApi {
  setChannelInFeed: (conversationId: string, inFeed: boolean) => Promise<void>
  tgMirror: (conversationId: string) => Promise<ChannelMirror | null>
  /** Answers the code to post in the outside channel. */
  setTgMirror: (conversationId: string, channel: string) => Promise<string>
  removeTgMirror: (conversationId: string) => Promise<void>
  channelFeedState: (conversationId: string) => Promise<ChannelFeedState | null>
  requestChannelFeed: (conversationId: string) => Promise<ChannelFeedState>
  /** Without a conversation: of one's own profile, as in the next two. */
  badgeState: (conversationId?: string | null) => Promise<BadgeState | null>
  requestBadge: (
    badge: string,
    link: string,
    note: string,
    conversationId?: string | null,
  ) => Promise<BadgeState>
  dropBadge: (conversationId?: string | null) => Promise<BadgeState>
  /** Badges of people and conversations by id; never fails. */
  badgesFor: (ids: string[]) => Promise<Record<string, string>>
  setChannelComments: (conversationId: string, off: boolean) => Promise<void>
  setChannelLanguage: (conversationId: string, language: string) => Promise<void>
  /** Answers the conversation's id. Public when nothing else is said. */
  createChannel: (
    title: string,
    handle: string,
    description: string,
    isPublic?: boolean,
    language?: string | null,
  ) => Promise<string>
  findChannel: (handle: string) => Promise<ChannelCard | null>
  searchChannels: (query: string) => Promise<ChannelCard[]>
  /** `feed`: the tab, "all" or a feed's name. */
  browseFeed: (language: string, feed?: string) => Promise<FeedPost[]>
  channelPreview: (handle: string, language: string) => Promise<FeedPost[]>
  /** Of the last 14 days when nothing else is said. */
  channelStats: (conversationId: string, days?: number) => Promise<ChannelStats | null>
  featuredChannels: () => Promise<ChannelCard[]>
  /** Answers the conversation's id. */
  subscribeChannel: (handle: string) => Promise<string>
  unsubscribeChannel: (conversationId: string) => Promise<void>
  /** Likes a post, or takes the like back. */
  feedReact: (messageId: string, on: boolean) => Promise<void>
  hideFeedChannel: (conversationId: string) => Promise<void>
  showFeedChannel: (conversationId: string) => Promise<void>
  hiddenFeedChannels: () => Promise<ChannelCard[]>
}
