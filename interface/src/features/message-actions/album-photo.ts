/*
 * Finds the one photo that can be deleted out of an album, and has the session remove it by its
 * path, or by its url where there is no path. The request goes out only after the person has
 * confirmed.
 */
import { askConfirm, notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { photosOf } from '@/lib/media-kinds/photos'
import { accountScope } from '@/lib/messenger/account-scope'
import { isDraft } from '@/lib/messenger/ids'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import type { ChatBody } from '@/ui/chat/chat-body'

/** The photo that can be taken out of its album. */
export function removablePhoto(message: MessageView, index: number | null, forAll: boolean) {
  const photos = photosOf(message)
  // A message with a single photo gives null even for index 0.
  if (index === null || photos.length < 2 || isDraft(message.id) || message.imported || !forAll) return null
  return photos[index] ?? null
}

export function askRemovePhoto(body: ChatBody, message: MessageView, { path, url }: Attachment) {
  const { viewer, chat, common } = body.text()
  async function remove() {
    // Taken before the request: a failure that comes after the account was left is not shown.
    const stillMine = accountScope(body.api())
    try {
      await body.now().session.removePhoto(message.id, path || url)
      haptics.tap()
    } catch (error) {
      if (stillMine()) notice(viewer.deleteFailed, errorText(error, common.retry))
    }
  }
  const confirm = { label: chat.deleteAction, danger: true, onPress: () => void remove() }
  askConfirm(viewer.deletePhoto, viewer.deletePhotoAsk, confirm, common.cancel)
}
