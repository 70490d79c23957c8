/*
 * Puts the feed screen together: tabs on top, the posts below, and in a wide window a pane beside
 * them. `useTab` gives the chosen tab and a key; `useFeed` takes that key with the callbacks that
 * open things, and its result drives the list, the post menu and the hidden channels. What a post
 * opens goes to the pane or to the router.
 */
import { useEffect, useState } from 'react'
import { ForwardSheet } from '@/features/message-actions/entry'
import { type Reported, ReportSheet } from '@/features/person-sheets/entry'
import { useI18n } from '@/i18n/i18n'
import { isNetworkError } from '@/lib/errors/errors'
import { rememberPost } from '@/lib/feed/post-hand-off'
import { useTabBarSpace } from '@/lib/layout'
import type { ChannelCard, FeedPost } from '@/lib/messenger/areas/channels'
import type { MessageView } from '@/lib/messenger/records/message'
import { later } from '@/lib/timers'
import { useAuth } from '@/providers/auth/auth'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { router, useFocused } from '@/router/router'
import { ScreenGuard } from '@/ui/chat/Guard'
import { ChatView } from '@/ui/chat/lazy'
import { openRow } from '@/ui/chat-list/pane'
import { SplitTab, useBeside, useWhileInFront } from '@/ui/chat-list/SplitTab'
import type { PaneSlots } from '@/ui/chat-list/slots'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Pressable } from '@/ui/kit/Pressable'
import { Failed, Loading } from '@/ui/kit/states'
import { BrowseTop, LanguageTabs } from './BrowseTop'
import { FeedList } from './FeedList'
import css from './FeedTab.module.css'
import type { FeedTab as Tab } from './feeds'
import { useFeed } from './use-feed'
import { useTab } from './use-tab'

const WIDEST = 420
/** The posts are painted by then, and nobody has pressed yet. */
const WARM_MS = 200

/** What a first press needs. */
function warm() {
  // This only loads ahead, so a failure is swallowed here instead of becoming an unhandled
  // rejection.
  import('./ChannelPreview').catch(() => {})
  ChatView.warm()
}

/** Posts of public channels, and in a wide window the channel of the chosen one beside them. */
export function FeedTab(slots: PaneSlots) {
  // Another account gives another key, so React mounts a new `Screen` and no hook state of the
  // former one remains.
  return <Screen key={useAuth().profile?.id} {...slots} />
}

function Screen(slots: PaneSlots) {
  const { browse } = useI18n().text
  // `key` also goes to `FeedList`, so another feed mounts a new list instead of reusing the last
  // one.
  const { tab, key, tabs, choose } = useTab()
  const chats = useWhileInFront(useConversations())
  const beside = useBeside(chats, Boolean(slots.ChannelPreview))
  const { split, pane, change, open } = beside
  /** Over their channel, where that stands beside the feed. */
  function openComments(id: string, post: MessageView) {
    // The pane shows comments only for a conversation in the chat list. Any other post, or a
    // window without the split, goes to the page of comments.
    if (split && chats.items.some(row => row.id === id))
      return change(now => ({ ...openRow(now, id), comments: post }))
    // The route carries just ids, so the post itself is put aside first, before the new page can
    // look for it.
    rememberPost(post)
    router.push({ pathname: '/comments/[id]', params: { id: post.id, conv: id } })
  }
  const feed = useFeed(key, tab === 'following', chats.items, {
    openChat: open.row,
    openPreview: open.preview,
    openComments,
  })
  const bottomSpace = useTabBarSpace()
  const focused = useFocused()
  const { posts, error, reload, hidden } = feed
  const { PlaybackBar } = slots
  // What `later` returns becomes the effect's cleanup; the empty list keeps later renders from
  // starting the timer again.
  useEffect(() => later(WARM_MS, warm), [])
  // An error without posts still shows the list, empty, so that one can pull to refresh and
  // `Nothing` stands at the foot. Once there are posts, even an empty list of them, the error is
  // not shown.
  return (
    <SplitTab
      beside={beside}
      slots={slots}
      widest={WIDEST}
      invites={{ icon: 'newspaper-outline', title: browse.pickPostTitle, copy: browse.pickPostCopy }}
      onSubscribed={feed.joined}
    >
      <section className={css.pane} aria-label={browse.title}>
        <BrowseTop title={browse.title} />
        <LanguageTabs tabs={tabs} chosen={tab} onChoose={choose} />
        {PlaybackBar && !pane.chat && <PlaybackBar onOpenTrack={open.track} />}
        {posts || error !== null ? (
          <FeedList
            key={key}
            posts={posts ?? NONE}
            joining={feed.joining}
            on={feed.on}
            onSeen={feed.onSeen}
            onRefresh={reload}
            bottomSpace={bottomSpace}
            foot={
              <>
                {!posts?.length && <Nothing tab={tab} error={posts ? null : error} onRetry={reload} />}
                <Hidden channels={hidden} onPick={feed.bringBack} />
              </>
            }
          />
        ) : (
          <Loading />
        )}
        <ScreenGuard on={focused && Boolean(posts?.some(post => post.protected))} />
      </section>
      <PostMenu post={feed.menu} onHide={feed.hide} onClose={feed.closeMenu} />
      {focused && <ForwardSheet />}
    </SplitTab>
  )
}

/**
 * One array for all renders, so the memoized posts in `FeedList` see no change.
 */
const NONE: readonly FeedPost[] = []

type NothingProps = { tab: Tab; error: unknown; onRetry: () => void }

/** Why there are no posts. */
function Nothing({ tab, error, onRetry }: NothingProps) {
  const { browse } = useI18n().text
  // A network failure comes before the texts about emptiness; any other error reads as an empty
  // feed.
  if (isNetworkError(error)) return <Failed error={error} onRetry={onRetry} />
  if (tab === 'following')
    return (
      <EmptyState
        icon="newspaper-outline"
        title={browse.subscriptionsEmpty}
        copy={browse.subscriptionsEmptyCopy}
      />
    )
  if (tab === 'all')
    return <EmptyState icon="newspaper-outline" title={browse.empty} copy={browse.emptyCopy} />
  // Only a language is left here, so the way out is to choose other tabs.
  return (
    <EmptyState
      icon="newspaper-outline"
      title={browse.emptyLanguage}
      copy={browse.emptyLanguageCopy}
      action={{ label: browse.customize, onPress: () => router.push('/feed-tabs') }}
    />
  )
}

type HiddenProps = { channels: readonly ChannelCard[]; onPick: (channel: ChannelCard) => void }

/** The channels that the person took out of the feed, and the way to bring them back. */
function Hidden({ channels, onPick }: HiddenProps) {
  const { browse } = useI18n().text
  // The sheet stands outside the condition below, so it stays mounted when the last channel is
  // brought back and the button goes.
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      {channels.length > 0 && (
        <Pressable className={css.hidden} onPress={() => setOpen(true)}>
          {browse.hidden} · {channels.length}
        </Pressable>
      )}
      <ActionSheet
        visible={isOpen}
        title={browse.hidden}
        copy={browse.hiddenCopy}
        actions={channels.map(channel => ({
          key: channel.id,
          label: channel.title,
          onPress: () => onPick(channel),
        }))}
        onClose={() => setOpen(false)}
      />
    </>
  )
}

type MenuProps = { post: FeedPost | null; onHide: (post: FeedPost) => void; onClose: () => void }

function PostMenu({ post, onHide, onClose }: MenuProps) {
  const { browse, chat } = useI18n().text
  // Kept apart from `post`, which is null while no menu is open, so the report sheet can outlast
  // the menu.
  const [reported, report] = useState<Reported | null>(null)
  // Without a post the sheet is not visible and has no actions.
  const actions: SheetAction[] = post
    ? [
        { key: 'hide', label: browse.hide, icon: 'eye-off-outline', onPress: () => onHide(post) },
        {
          key: 'report',
          label: chat.report,
          icon: 'flag-outline',
          danger: true,
          onPress: () => report({ personId: null, conversationId: post.conversationId, messageId: post.id }),
        },
      ]
    : []
  return (
    <>
      <ActionSheet visible={post !== null} title={post?.title} actions={actions} onClose={onClose} />
      <ReportSheet reported={reported} onClose={() => report(null)} />
    </>
  )
}
