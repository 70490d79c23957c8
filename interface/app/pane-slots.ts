import { CommentsView } from '@/features/comments/entry'
import { ChannelPreview } from '@/features/feed/entry'
import { FileViewBody } from '@/features/files/entry'
import { AboutView, PersonView } from '@/features/people/entry'
import { PlaybackBar } from '@/features/playback/entry'

/** What tabs with a chat beside their list show of other features. */
export const paneSlots = {
  PlaybackBar,
  ChannelPreview,
  CommentsView,
  AboutView,
  PersonView,
  FileView: FileViewBody,
}
