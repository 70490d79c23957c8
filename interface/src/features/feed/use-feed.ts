/*
 * Joins a stored feed to the chats, the likes and the view counts around it, and gives a screen
 * its posts and the actions on them. Actions go through `change`, which gets the request and how
 * the posts look after it; news that needs no request of its own goes in by `learn`. Where the
 * posts can't be patched from what is known, the feed is loaded again. Whatever waits for the
 * server checks afterwards that the account, and for some actions the screen, is still the same.
 */
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { forwardPost } from '@/features/message-actions/entry'
import { useI18n } from '@/i18n/i18n'
import { createViewTracker } from '@/lib/feed/view-tracker'
import { haptics } from '@/lib/haptics'
import { postLink } from '@/lib/links/invite'
import { accountScope } from '@/lib/messenger/account-scope'
import type { ChannelCard, FeedPost } from '@/lib/messenger/areas/channels'
import { writeFeed } from '@/lib/messenger/cache/feed'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import { shareLink } from '@/lib/share-sheet'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { useFollowed } from '@/providers/messenger/followed'
import { useViewRefresh } from '@/providers/messenger/view-counts'
import { useFocused } from '@/router/router'
import { useAttempt } from '@/ui/kit/useAttempt'
import { useSteady } from '@/ui/kit/useSteady'
import { withJoined, withLike, without, withReactions, withReposts, withViews } from './changes'
import { chatLikes } from './chat-likes'
import { feeds, hiddenChannels } from './feeds'
import { wishLike } from './likes'
import { shownText } from './post-text'
import type { PostActions } from './ThreadPost'

/**
 * Members are led by conversation id, others by handle. Comments need the message itself, so it is
 * fetched before `openComments`.
 */
type Ways = {
  openChat: (conversationId: string) => void
  openPreview: (handle: string) => void
  openComments: (conversationId: string, post: MessageView) => void
}

/** Whoever leaves a channel beside the feed, or is thrown out of it, sees that in its posts. */
function useLeaving(
  chats: readonly ConversationRow[],
  posts: readonly FeedPost[] | null,
  reload: () => unknown,
) {
  const before = useRef(chats)
  const compare = useEffectEvent(() => {
    // What is left in the set are the chats that are gone: from a, b to b, c it is a. New chats
    // don't matter, and the first run compares the list with itself.
    const had = new Set(before.current.map(({ id }) => id))
    for (const { id } of chats) had.delete(id)
    // Moved on at every change, so that one departure asks for one reload at most.
    before.current = chats
    if (had.size && posts?.some(({ conversationId }) => had.has(conversationId))) reload()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are what changes
  useEffect(() => compare(), [chats])
}

/** The posts of a feed and what can be done with them. `menu`: the post whose menu is open. */
export function useFeed(key: string, following: boolean, chats: readonly ConversationRow[], ways: Ways) {
  const api = useMessenger()
  const { text } = useI18n()
  const { refresh: refreshChats } = useChatListActions()
  const { value, error, reload, change, learn } = useFollowed(feeds, key)
  const hidden = useFollowed(hiddenChannels)
  const { attempt, busy: joining } = useAttempt()
  // Apart from the other, so that fetching a message for a reply or a repost doesn't count as
  // `joining`.
  const { attempt: withMessage } = useAttempt()
  const [menu, setMenu] = useState<FeedPost | null>(null)

  useEffect(() => {
    // The whole feed is kept, before `following` filters it.
    if (value && accountScope(api)()) writeFeed(key, value)
  }, [api, key, value])

  useLeaving(chats, value, reload)
  useEffect(() => chatLikes.subscribe(() => learn(withReactions(chatLikes.get()))), [learn])

  const focused = useFocused()
  const now = useSteady({
    isInFront: () => focused,
    async see(ids: string[]) {
      const stillMine = accountScope(api)
      // A failed request counts as no counts: views are not worth an error, and an empty answer
      // must not look as if all the posts were gone.
      const counts = await api.seePosts(ids).catch(() => [])
      if (!counts.length || !stillMine()) return
      learn(withViews(counts))
      const there = new Set(counts.map(({ id }) => id))
      // A post that was asked for, is in the feed and got no count is taken as gone. With p1 and
      // p2 asked and only p1 answered, p2 leads to a reload.
      if (value?.some(({ id }) => ids.includes(id) && !there.has(id))) void reload()
    },
  })
  // Made once for the life of the screen, so it keeps the `see` of the first drawing.
  const [tracker] = useState(() => createViewTracker(now.see))
  useViewRefresh(tracker, now.see, focused)

  /** Runs with the post's message, which only members can ask for, unless the person has gone on meanwhile. */
  const fetched = ({ conversationId, id }: FeedPost, run: (message: MessageView) => void) =>
    withMessage(
      async () => {
        const stillMine = accountScope(api)
        const [message] = await api.messagesByIds(conversationId, [id])
        // The feed shows a post whose message isn't there any more, so the feed is out of date.
        if (!message) return void reload()
        if (stillMine() && now.isInFront()) run(message)
      },
      { mark: id },
    )

  const on = useSteady({
    open({ joined, conversationId, handle }) {
      if (joined) ways.openChat(conversationId)
      else ways.openPreview(handle)
    },
    subscribe({ id, handle, conversationId }) {
      const subscribe = async () => {
        // The touch and the new chat list wait for this: when it fails, neither comes.
        await change({ request: () => api.subscribeChannel(handle), accept: withJoined(conversationId) })
        haptics.success()
        void refreshChats()
      }
      void attempt(subscribe, { otherwise: text.browse.failed, mark: id })
    },
    menu(post) {
      haptics.tap()
      setMenu(post)
    },
    async like({ id, liked }) {
      haptics.tap()
      // Serves both each answer on the way and the end of the request, so the heart follows what
      // the server has.
      const agree = (posts: readonly FeedPost[], has: boolean) => withLike(id, has)(posts)
      // A second tap during a call gets the same promise as the first. After on and off both end
      // with off, which is why `accept` takes the answer and not `!liked`.
      const request = () => wishLike(api, id, !liked, has => learn(posts => agree(posts, has)))
      const well = await attempt(() => change({ request, show: withLike(id, !liked), accept: agree }))
      // It may have been deleted since.
      if (!well) void reload()
    },
    reply(post) {
      // Only members can fetch the message, so others get the channel's preview instead.
      if (!post.joined) return on.open(post)
      void fetched(post, message => ways.openComments(post.conversationId, message))
    },
    repost(post) {
      const { id, handle, title: channel, joined, protected: guarded } = post
      const from = { api: () => api, text: () => text }
      const about = { link: postLink(handle, id), channel, sample: shownText(post, text) }
      const forward = (message: MessageView | null) =>
        void forwardPost(from, { ...about, message }, links => learn(withReposts(id, links)))
      // Of a protected channel only the link can go on.
      if (joined && !guarded) void fetched(post, forward)
      else forward(null)
    },
    share: ({ handle, id }) => void shareLink(postLink(handle, id), text.invite.copied),
  } satisfies PostActions)

  async function hide({ conversationId }: FeedPost) {
    const request = () => api.hideFeedChannel(conversationId)
    const words = { otherwise: text.browse.hideFailed }
    // The list of hidden channels is loaded again only once the server has taken the change.
    if (await attempt(() => change({ request, show: without(conversationId) }), words)) void hidden.reload()
  }
  async function bringBack({ id }: ChannelCard) {
    const show = (cards: readonly ChannelCard[]) => cards.filter(card => card.id !== id)
    const words = { otherwise: text.browse.hideFailed }
    // The card can simply be dropped, but the posts of the channel aren't here, so the feed has to
    // be loaded.
    if (await attempt(() => hidden.change({ request: () => api.showFeedChannel(id), show }), words))
      void reload()
  }

  return {
    posts: useMemo(
      () => (following && value ? value.filter(({ joined }) => joined) : value),
      [following, value],
    ),
    error,
    reload,
    joining,
    on,
    menu,
    closeMenu: () => setMenu(null),
    hidden: hidden.value ?? [],
    hide,
    bringBack,
    /** The person has joined beside the list. */
    joined: useCallback((conversationId: string) => learn(withJoined(conversationId)), [learn]),
    onSeen: tracker.mark,
  }
}
