import { CommentsView } from '@/features/comments/entry'
import { ChannelPreview } from '@/features/feed/entry'
import { AboutView, PersonView } from '@/features/people/entry'
import { PlaybackBar } from '@/features/playback/entry'
import { lazyScreen } from '@/ui/kit/lazy-view'

/** What else that entry has is for open chats alone. */
const FileView = lazyScreen(async () => (await import('@/features/files/entry')).FileViewBody)

/** What tabs with a chat beside their list show of other features. */
export const paneSlots = {
  PlaybackBar,
  ChannelPreview,
  CommentsView,
  AboutView,
  PersonView,
  FileView,
}
