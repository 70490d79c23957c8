/*
 * Builds the feed of channel posts and decides which channels get into it. Reading goes one way:
 * channels are chosen, their visible posts are gathered, filtered by language, sorted and cut to a
 * page, and only then turned into feed posts with their first comments. Admission is worked out
 * anew from the posts on each call, while the channel itself keeps only its status and whether it
 * wants to be in the feed. Hearts are written into the same reactions that the chat uses.
 */
import type { ChannelFeedState, ChannelsApi, FeedPost } from '@/lib/messenger/areas/channels'
import { compareMessages } from '@/lib/messenger/message-order'
import type { Attachment } from '@/lib/messenger/records/message'
import { reviveMedia } from '@/providers/messenger/local/core/kept-media'
import { type DemoConversation, ME, type StoredMessage } from '@/providers/messenger/local/core/records'
import { type DemoServices, isUnexpired } from '@/providers/messenger/local/core/services'
import { answersTo, cardOf } from './finding'
import { guessLanguage } from './language-guess'

const FEED_PAGE = 40
const PREVIEW_PAGE = 20
const NEED_POSTS = 10
const NEED_DAYS = 7
const DAY_MS = 86_400_000

const HEART = '❤️'
/**
 * A reaction can carry more after a '|'; only the part before it decides.
 */
const isHeart = (reaction: string) => reaction.split('|')[0] === HEART

/**
 * A sticker comes first, then a video wherever it stands: an image followed by a video gives
 * 'video'. Otherwise the first attachment decides, and without one it is 'text'.
 */
function kindOf({ sticker, attachments = [] }: { sticker?: boolean; attachments?: Attachment[] }) {
  if (sticker) return 'sticker'
  return attachments.some(({ kind }) => kind === 'video') ? 'video' : (attachments[0]?.kind ?? 'text')
}

export function feed(services: DemoServices) {
  const { state, outside, messages } = services
  // Lives as long as this API object and isn't persisted, so a new one starts with nothing hidden.
  const hidden = new Set<string>()

  const postsOf = ({ id }: DemoConversation) =>
    messages.of(id).filter(post => !post.deleted && !post.system && isUnexpired(post))

  // The comments get 0 or null here: null says they are off, for the channel or for this post, and
  // 0 is replaced by the real count in withTalk.
  function postOf(channel: DemoConversation, stored: StoredMessage): FeedPost {
    const { id, body, createdAt, sticker, attachments = [] } = services.viewOf(stored)
    const reactions = stored.reactions ?? []
    const video = attachments.find(({ kind }) => kind === 'video')
    return {
      id,
      conversationId: channel.id,
      handle: channel.handle ?? '',
      title: services.titleOf(channel),
      subscribers: channel.memberIds.length,
      joined: channel.memberIds.includes(ME),
      protected: channel.protected ?? false,
      body,
      kind: kindOf({ sticker, attachments }),
      createdAt,
      views: 0,
      photos: attachments.filter(({ kind }) => kind === 'image').map(({ url }) => url),
      ...(video && { video: { posterUrl: video.posterUrl, durationMs: video.durationMs } }),
      likes: reactions.length,
      liked: reactions.some(isHeart),
      comments: channel.commentsOff || stored.commentsOff ? null : 0,
      reposts: 0,
    }
  }

  /** Only the first answers to a post count as its comments; three of them are named. */
  async function withTalk(post: FeedPost): Promise<FeedPost> {
    if (post.comments === null) return post
    const answers = (await services.listComments(post.id)).filter(({ replyTo }) => !replyTo)
    // With four answers this gives the first as topReply and the next two as repliers. With one
    // answer repliers is left out altogether, not set to an empty list.
    const [first, ...others] = answers.slice(0, 3).map(({ id, authorId, body, createdAt, ...author }) => ({
      id,
      authorId: authorId ?? '',
      name: author.authorName,
      avatarUrl: author.authorAvatarUrl,
      avatarColor: author.authorColor,
      body,
      createdAt,
    }))
    return {
      ...post,
      comments: answers.length,
      ...(first && { topReply: first }),
      ...(others.length > 0 && {
        repliers: others.map(({ name, avatarUrl, avatarColor }) => ({ name, avatarUrl, avatarColor })),
      }),
    }
  }

  /** What has no words of its own is in the language of its channel's name. */
  const languageOf = (channel: DemoConversation, { body, sticker }: StoredMessage) =>
    channel.language || guessLanguage((!sticker && body.trim()) || services.titleOf(channel))

  async function newest(channels: DemoConversation[], most: number, wanted?: string) {
    // Language is filtered before the cut, so a page fills up with matching posts instead of
    // losing places to the others. Sorting runs across all the channels together.
    const found = channels
      .flatMap(channel => postsOf(channel).map(post => ({ channel, post })))
      .filter(({ channel, post }) => !wanted || languageOf(channel, post) === wanted)
      .sort((a, b) => compareMessages(b.post, a.post))
      .slice(0, most)
    // Awaited before postOf reads the attachments, and only for the posts that made it onto the
    // page.
    await reviveMedia(found.map(({ post }) => post))
    return Promise.all(found.map(({ channel, post }) => withTalk(postOf(channel, post))))
  }

  // A missing inFeed or feedStatus counts in the channel's favour, but isPublic has to be exactly
  // true. The status 'none' that new channels start with keeps them out, and so does 'pending'.
  const isInFeed = ({ id, kind, isPublic, handle, adult, inFeed, feedStatus }: DemoConversation) =>
    kind === 'channel' &&
    isPublic === true &&
    Boolean(handle) &&
    !adult &&
    inFeed !== false &&
    (feedStatus ?? 'approved') === 'approved' &&
    !hidden.has(id)

  function admissionOf(channel: DemoConversation): ChannelFeedState {
    const posts = postsOf(channel)
    // Date.now() is in the list because Math.min of nothing is Infinity: a channel without posts
    // gets 0 days. Days count from the oldest post that is still visible, not from the channel's
    // creation, so deleting that post can lower them.
    const oldest = Math.min(Date.now(), ...posts.map(({ createdAt }) => Date.parse(createdAt)))
    return {
      status: channel.feedStatus ?? 'approved',
      official: false,
      inFeed: channel.inFeed !== false,
      reason: null,
      retryAfter: null,
      strikes: 0,
      checklist: {
        posts: posts.length,
        needPosts: NEED_POSTS,
        days: Math.floor((Date.now() - oldest) / DAY_MS),
        needDays: NEED_DAYS,
        hasDescription: Boolean(channel.description?.trim()),
        hasAvatar: true,
      },
    }
  }

  async function requestChannelFeed(conversationId: string) {
    const channel = services.adminConversation(conversationId)
    if (channel.kind !== 'channel') throw new Error('not_a_channel')
    if (channel.isPublic === false) throw new Error('feed_not_public')
    const { status, checklist } = admissionOf(channel)
    // Only a channel that was never admitted has to meet the requirements. One that is pending or
    // approved merely gets its inFeed switch turned on again, even if its posts have become fewer.
    if (status === 'none' || status === 'rejected') {
      const { posts, days, hasDescription } = checklist
      if (posts < NEED_POSTS || days < NEED_DAYS || !hasDescription) throw new Error('feed_requirements')
      // Nobody ever decides on it here.
      channel.feedStatus = 'pending'
    }
    channel.inFeed = true
    services.persist()
    // Worked out again, since the status read above is from before the change.
    return admissionOf(channel)
  }

  return {
    channelFeedState: async conversationId => admissionOf(services.adminConversation(conversationId)),
    requestChannelFeed,
    async setChannelInFeed(conversationId, inFeed) {
      const channel = services.conversationOf(conversationId)
      if (!channel || !services.isAdmin(channel)) return
      // Switching on takes the whole way of a request and can throw its errors. Switching off
      // keeps feedStatus, so an approved channel can come back without being measured again.
      if (inFeed) return void (await requestChannelFeed(conversationId))
      channel.inFeed = false
      services.persist()
    },
    // Without a wanted language, or with 'all', posts in every language are shown; the first
    // argument plays no part.
    browseFeed: async (_language, wanted) =>
      newest(state.conversations.filter(isInFeed), FEED_PAGE, wanted === 'all' ? undefined : wanted),
    async channelPreview(handle) {
      // Channels outside my list can be previewed too, before joining. This doesn't ask isInFeed,
      // so hidden channels and those not admitted also answer; a group gives an empty list.
      const found = [...state.conversations, ...outside].find(answersTo(handle))
      return found?.kind === 'channel' ? newest([found], PREVIEW_PAGE) : []
    },
    async feedReact(messageId, on) {
      // Hearts are taken out first, so switching on twice still leaves one, and other reactions
      // stay.
      const others = (messages.find(messageId)?.reactions ?? []).filter(reaction => !isHeart(reaction))
      // When there is nothing to edit, nothing is persisted and no listener is told.
      if (!messages.edit(messageId, { reactions: on ? [...others, HEART] : others })) return
      services.persist()
      const userId = services.profile.id
      services.reactionChanged.emit({ messageId, emoji: HEART, sticker: null, userId, added: on })
    },
    hideFeedChannel: async conversationId => void hidden.add(conversationId),
    showFeedChannel: async conversationId => void hidden.delete(conversationId),
    hiddenFeedChannels: async () =>
      [...hidden].flatMap(id => {
        // An id whose conversation can't be found any more is left out of the list.
        const channel = services.conversationOf(id)
        return channel ? cardOf(services, channel) : []
      }),
  } satisfies Partial<ChannelsApi>
}
