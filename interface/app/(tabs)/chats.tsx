/*
 * Puts the chats tab together from parts of other features, handed to ChatsTab as props. Pulling
 * the list reloads the stories; the new story and the invitation stand beside it.
 */
import { PreviewMessages } from '@/features/chat-preview/entry'
import { SecretRows } from '@/features/secret/entry'
import { SkyInvitation } from '@/features/sky/entry'
import { NewStory, reloadStories, StoriesDrawer, StoriesStack } from '@/features/stories/entry'
import { ChatsTab } from '@/ui/chat-list/ChatsTab'
import { paneSlots } from '../pane-slots'

export default () => (
  <>
    <ChatsTab
      {...paneSlots}
      SecretRows={SecretRows}
      PreviewMessages={PreviewMessages}
      StoriesStack={StoriesStack}
      StoriesDrawer={StoriesDrawer}
      onPulled={reloadStories}
    />
    <NewStory />
    <SkyInvitation />
  </>
)
