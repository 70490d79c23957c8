import { useState } from 'react'
import { PhotoViewer } from '@/features/photos/entry'
import { useI18n } from '@/i18n/i18n'
import { isGuarded, keptPrivacy } from '@/lib/messenger/cache/privacies'
import { focusInPane } from '@/lib/pane-host'
import { router } from '@/router/router'
import { ScreenGuard } from '@/ui/chat/Guard'
import { usePrivacy } from '@/ui/chat/usePrivacy'
import type { PopoverItem } from '@/ui/kit/popover-item'
import { type PhotoAlbum, photoAlbumOf, type SharedMediaItem } from './items'

/** Shows the message where it stands in its chat. */
export function openFound(chatId: string, messageId: string) {
  if (focusInPane(chatId, messageId)) return
  router.push({ pathname: '/chat/[id]', params: { id: chatId, focus: messageId } })
}

/** Whether the chat is protected, as far as this device knows: then its pictures are here as well. */
export const useKnownProtected = (chatId: string) =>
  useState(() => keptPrivacy(chatId)?.protected ?? false)[0]

type Props = { chatId: string; album: PhotoAlbum | null; onClose: () => void }

function Photos({ chatId, album, onClose }: Props) {
  const { chat } = useI18n().text
  const privacy = usePrivacy(chatId)
  const menuFor = (index: number): PopoverItem[] => [
    {
      key: 'show',
      icon: 'chatbubble-outline',
      label: chat.showInChat,
      onPress() {
        onClose()
        openFound(chatId, album!.photos[index]!.messageId)
      },
    },
  ]
  const guarded = isGuarded(privacy)
  return (
    <>
      <PhotoViewer album={album} locked={guarded} onClose={onClose} menuFor={menuFor} />
      <ScreenGuard on={guarded && album !== null} />
    </>
  )
}

/** What a press on a tile does: photos open over the window, among all that were found, films in their chat. */
export function useTiles(chatId: string, found: readonly SharedMediaItem[]) {
  const [album, show] = useState<PhotoAlbum | null>(null)
  const [used, use] = useState(false)
  return {
    open({ key, message }: SharedMediaItem) {
      const photos = photoAlbumOf(found, key)
      if (!photos) return openFound(chatId, message.id)
      use(true)
      show(photos)
    },
    viewer: used && <Photos chatId={chatId} album={album} onClose={() => show(null)} />,
  }
}
