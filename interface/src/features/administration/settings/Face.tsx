import { useState } from 'react'
import { AvatarStrip, AvatarViewer } from '@/features/people/entry'
import { useI18n } from '@/i18n/i18n'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { useAvatarGallery } from '@/providers/messenger/avatar-gallery'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { ChatAvatar } from '@/ui/chat/ChatAvatar'
import type { ConversationActions } from '@/ui/conversation/useConversationActions'
import { AvatarVideo } from '@/ui/kit/AvatarVideo'
import { ListAvatar, ListFooter, ListGroup, ListHeader } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import css from './settings.module.css'

const SIZE = 40

type Props = {
  conversation: ConversationView
  actions: ConversationActions
  reload: () => Promise<unknown>
}

/** Its picture and those before it. */
export function Face({ conversation, actions, reload }: Props) {
  const { avatars, members } = useI18n().text
  const { refresh } = useChatListActions()
  const { id, avatarUrl } = conversation
  const gallery = useAvatarGallery({ conversation: id }, avatarUrl)
  const [at, show] = useState<number | null>(null)
  const [first] = gallery.items
  const video = first?.main && first.videoUrl
  const changing = actions.busy === 'avatar'
  const add = async () => {
    await actions.on?.changeAvatar()
    gallery.reload()
  }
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
              <span className={css.face}>
                <ChatAvatar chat={conversation} size={SIZE} />
                {video && <AvatarVideo uri={video} />}
              </span>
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
