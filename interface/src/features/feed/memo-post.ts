import { type FunctionComponent, memo } from 'react'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import { sameFields } from '@/lib/messenger/same-fields'

/** For views of a post: they are drawn again only when something in it has changed, and never for new callbacks. */
export const memoPost = <Props extends { post: FeedPost; joining?: boolean }>(
  View: FunctionComponent<Props>,
) => memo(View, (before, next) => before.joining === next.joining && sameFields(before.post, next.post))
