import { memo, type ReactNode, useRef } from 'react'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import { usePullRefresh } from '@/lib/pull-refresh'
import { PullRefresh } from '@/ui/kit/PullRefresh'
import css from './FeedTab.module.css'
import { useReadersPlace } from './readers-place'
import { type PostActions, ThreadPost } from './ThreadPost'

type Props = {
  posts: readonly FeedPost[]
  /** The post whose channel one is subscribing to. */
  joining: string | null
  on: PostActions
  onSeen: (ids: string[]) => void
  onRefresh: () => Promise<unknown>
  /** Stands below the posts, or in their place. */
  foot: ReactNode
  bottomSpace: number
}

/** The posts of a feed. They are forty at most, so all of them stand in the page. */
export function FeedList({ posts, joining, on, onSeen, onRefresh, foot, bottomSpace }: Props) {
  const box = useRef<HTMLDivElement>(null)
  const pull = usePullRefresh(onRefresh)
  useReadersPlace(box, posts, onSeen)
  return (
    <PullRefresh
      ref={box}
      className={css.list}
      refreshing={pull.refreshing}
      onRefresh={pull.onRefresh}
      style={{ scrollPaddingBottom: bottomSpace }}
    >
      <Posts posts={posts} joining={joining} on={on} />
      {foot}
      <div style={{ height: bottomSpace }} />
    </PullRefresh>
  )
}

const Posts = memo(function Posts({ posts, joining, on }: Pick<Props, 'posts' | 'joining' | 'on'>) {
  return posts.map(post => <ThreadPost key={post.id} post={post} joining={post.id === joining} on={on} />)
})
