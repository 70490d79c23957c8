/*
 * Draws the same channel posts in several layouts, one at a time, chosen by a row of buttons. The
 * posts are fetched through the messenger and led by three samples with fields that are seldom
 * filled. The layouts made of posts share one set of handlers: most write the action and the
 * post's title into the line at the top, while subscribing marks a post as joining.
 */
import { useEffect, useState } from 'react'
import { ChannelPreview } from '@/features/feed/entry'
import { BubblePost, FeedItem, GridTile, PostRow } from '@/features/feed/layouts/blocks'
import { ChannelShelf } from '@/features/feed/layouts/ChannelShelf'
import { ChannelStrip } from '@/features/feed/layouts/ChannelStrip'
import { BROWSE_VARIANTS, channelsOf } from '@/features/feed/layouts/channels'
import { ThreadPost } from '@/features/feed/ThreadPost'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import { useMessenger } from '@/providers/messenger/context'
import { Pressable } from '@/ui/kit/Pressable'
import { useSteady } from '@/ui/kit/useSteady'
import panel from './panel.module.css'

export const title = 'Posts of channels, in all the ways to draw them'

/**
 * Variant is made from these keys, and views has to hold an entry for each, so a new name without
 * its drawing doesn't compile. A new name gets a button only if variants lists it too.
 */
const names = {
  1: 'bubbles',
  2: 'rows',
  3: 'entries',
  4: 'tiles',
  5: 'channels',
  6: 'shelves',
  7: 'threads',
  8: 'preview',
} as const
type Variant = keyof typeof names
const variants: readonly Variant[] = [...BROWSE_VARIANTS, 7, 8]

/** What the demo's channels don't have. */
const rare: Partial<FeedPost>[] = [
  {
    translation: 'What its readers wrote, in another language. '.repeat(9),
    forwardedName: 'Lake news',
    views: 1204,
  },
  {
    body: 'Tea or coffee?',
    forwardComment: 'Worth a look',
    stickers: ['dragons/hello', 'axolotl/eye-roll', 'dragons/hello', 'dragons/hello', 'dragons/hello'],
    liked: true,
    likes: 12,
    comments: 4,
    topReply: {
      id: 'r',
      authorId: 'a',
      name: 'Anna',
      body: 'Tea, and a lot of it',
      createdAt: new Date().toISOString(),
    },
    repliers: [{ name: 'Boris' }, { name: 'Mia' }],
  },
  { comments: null, joined: true, reposts: 3 },
]

export default function Feed() {
  const api = useMessenger()
  const [posts, setPosts] = useState<readonly FeedPost[]>([])
  const [variant, show] = useState<Variant>(7)
  const [joining, join] = useState<string>()
  const [last, say] = useState('nothing yet')
  // The first three text posts are the bases, so found needs at least that many. Later spreads
  // win: the fields of rare replace the post's own. The ids rare-0 to rare-2 are needed because
  // the same posts come again in found, and equal ids would give React duplicate keys.
  useEffect(() => {
    void api.browseFeed('en', 'all').then(found => {
      const texts = found.filter(({ kind }) => kind === 'text')
      setPosts([...rare.map((more, n) => ({ ...texts[n]!, id: `rare-${n}`, ...more })), ...found])
    })
  }, [api])

  // tell('like') returns a handler; called with a post titled News, it writes "like News".
  const tell = (what: string) => (post: FeedPost) => say(`${what} ${post.title}`)
  // subscribe alone stores an id instead of writing a line. Nothing here clears it, so that post
  // stays in its joining look until another is chosen.
  const on = useSteady({
    open: tell('open'),
    subscribe: (post: FeedPost) => join(post.id),
    menu: tell('menu'),
    like: tell('like'),
    reply: tell('reply'),
    repost: tell('repost'),
    share: tell('share'),
  })
  const channels = channelsOf(posts)
  // The props that the five post components have in common; joining is true only where the id is
  // the one stored last.
  const of = (post: FeedPost) => ({ post, on, joining: post.id === joining })
  // Functions rather than elements, so a render builds only the chosen layout. They are called
  // below only once there are posts.
  const views: Record<Variant, () => React.ReactNode> = {
    1: () => posts.map(post => <BubblePost key={post.id} {...of(post)} />),
    2: () => posts.map(post => <PostRow key={post.id} {...of(post)} />),
    3: () => posts.map(post => <FeedItem key={post.id} {...of(post)} />),
    4: () => (
      <div style={{ display: 'grid', gridTemplateColumns: 'repeat(2, minmax(0, 1fr))', gap: 12 }}>
        {posts.map(post => (
          <GridTile key={post.id} {...of(post)} />
        ))}
      </div>
    ),
    5: () => <ChannelStrip channels={channels} onOpen={on.open} />,
    // A shelf has a single joining flag, taken from the channel's first post, so each channel must
    // have at least one.
    6: () =>
      channels.map(channel => (
        <ChannelShelf
          key={channel.conversationId}
          channel={channel}
          joining={channel.posts[0]!.id === joining}
          on={on}
          visible
          onSeen={ids => say(`seen ${ids.length} of ${channel.title}`)}
        />
      )),
    7: () => posts.map(post => <ThreadPost key={post.id} {...of(post)} />),
    // Previews the channel of the first post. That is rare-0, which sets no handle of its own and
    // so carries the one of the first text post.
    8: () => (
      <div style={{ display: 'flex', height: 640 }}>
        <ChannelPreview
          handle={posts[0]?.handle ?? ''}
          embedded
          onClose={() => say('closed')}
          onSubscribed={id => say(`subscribed to ${id}`)}
        />
      </div>
    ),
  }
  return (
    <div className={panel.column}>
      <div className={panel.row}>
        {variants.map(each => (
          <Pressable key={each} onPress={() => show(each)}>
            {names[each]}
          </Pressable>
        ))}
      </div>
      <p>Last: {last}</p>
      <div>{posts.length > 0 && views[variant]()}</div>
    </div>
  )
}
