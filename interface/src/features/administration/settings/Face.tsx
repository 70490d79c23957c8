/*
 * Shows a conversation's current picture with the row to change it, and below it the strip of its
 * pictures with a viewer. The row and the strip share one way of adding, which goes through the
 * actions passed in. The gallery is loaded apart from the conversation, so each change has to
 * reload it as well.
 */
import { useState } from 'react'
import { AvatarStrip, AvatarViewer } from '@/features/people/entry'
import { useI18n } from '@/i18n/i18n'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { useAvatarGallery } from '@/providers/messenger/avatar-gallery'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { ChatAvatar } from '@/ui/chat/ChatAvatar'
import type { ConversationActions } from '@/ui/conversation/useConversationActions'
import { ListAvatar, ListFooter, ListGroup, ListHeader } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'

const SIZE = 40

type Props = {
  conversation: ConversationView
  orbit: string | null
  actions: ConversationActions
  reload: () => Promise<unknown>
}

/** Its picture and those before it. */
export function Face({ conversation, orbit, actions, reload }: Props) {
  const { avatars, members } = useI18n().text
  const { refresh } = useChatListActions()
  const { id, avatarUrl } = conversation
  const gallery = useAvatarGallery({ conversation: id }, avatarUrl)
  // The index of the picture open in the viewer. It must be compared with null, as 0 is the first
  // picture.
  const [at, show] = useState<number | null>(null)
  // Undefined while the gallery is empty. Its video is played only if this item is the main one;
  // otherwise the row shows the still picture.
  const [first] = gallery.items
  const changing = actions.busy === 'avatar'
  const add = async () => {
    // The gallery is reloaded only after the change has ended, or it could come back without the
    // new picture.
    await actions.on?.changeAvatar()
    gallery.reload()
  }
  // The viewer can alter the picture in three places that are loaded separately: the gallery, the
  // conversation and the chat list.
  const changed = () => {
    gallery.reload()
    void reload()
    void refresh()
  }
  return (
    <>
      <ListGroup>
        <ListRow
          left={
            <ListAvatar size={SIZE}>
              <ChatAvatar
                chat={conversation}
                size={SIZE}
                worn={32}
                decoration={orbit}
                video={first?.main ? first.videoUrl : null}
              />
            </ListAvatar>
          }
          title={members.avatar}
          loading={changing}
          onPress={() => void add()}
        />
      </ListGroup>
      {gallery.items.length > 0 && (
        <div>
          <ListHeader>{avatars.photos}</ListHeader>
          <AvatarStrip items={gallery.items} busy={changing} onAdd={() => void add()} onOpen={show} />
          <ListFooter>{avatars.copy}</ListFooter>
        </div>
      )}
      {at !== null && (
        <AvatarViewer
          items={gallery.items}
          index={at}
          editTarget={id}
          onChanged={changed}
          onClose={() => show(null)}
        />
      )}
    </>
  )
}
