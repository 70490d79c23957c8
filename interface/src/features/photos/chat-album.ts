import { attempt } from '@/lib/attempt'
import { photosOf } from '@/lib/media-kinds/photos'
import { isDraft } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import { createStore } from '@/lib/store'
import type { ChatBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { messageRowsOf, perChat } from '@/ui/chat/parts'
import type { PopoverItem } from '@/ui/kit/popover-item'
import { keyOf, type ViewerPhoto } from './viewer/album'

/** A photo of the chat, with its message. */
export type ChatPhoto = ViewerPhoto & { message: MessageView }
type ChatAlbum = { photos: readonly ChatPhoto[]; index: number }

export const viewerIn = perChat(() => createStore<ChatAlbum | null>(null))

const photosIn = (message: MessageView): ChatPhoto[] =>
  // What can be seen once is no page to come back to.
  message.viewOnce ? [] : photosOf(message).map(photo => ({ ...photo, message }))

/** All photos that the chat has loaded, from this one on. */
export function openPhotos(body: ChatBody, id: string, index: number) {
  const message = messageNow(body, id)
  const own = message ? photosIn(message) : []
  if (!own.length) return
  const photos = body.now().session.messages.flatMap(photosIn)
  const first = photos.findIndex(photo => photo.message === message)
  viewerIn(body).set({ photos, index: first + Math.min(index, own.length - 1) })
}

const placeIn = (message: MessageView, photo: ChatPhoto) =>
  photosOf(message).findIndex(each => keyOf(each) === keyOf(photo))

/** Whether it was still being sent when the viewer opened, and has arrived since. */
function hasArrived(body: ChatBody, { message }: ChatPhoto) {
  const sent = isDraft(message.id) && messageNow(body, message.id)
  return sent ? !isDraft(sent.id) : false
}

/** The photo as it stands in its message now. */
export function findPhoto(body: ChatBody, photo: ChatPhoto) {
  const message = messageNow(body, photo.message.id)
  if (!message) throw new Error('no_subject')
  const at = placeIn(message, photo)
  // What has arrived has another address than its draft had.
  return { message, at: at < 0 && hasArrived(body, photo) ? placeIn(photo.message, photo) : at }
}

/** Whether its sender has taken it out of its album. One that was replaced is still there. */
export function isTakenOut(body: ChatBody, photo: ChatPhoto) {
  const message = messageNow(body, photo.message.id)
  if (!message || message.mediaMissing) return false
  return photosOf(message).length < photosOf(photo.message).length && findPhoto(body, photo).at < 0
}

export const countArrived = (body: ChatBody, { photos }: ChatAlbum) =>
  photos.filter(photo => hasArrived(body, photo)).length

/** Puts what has arrived in the place of its draft, whose address is about to be given back. */
export function takeArrived(body: ChatBody) {
  const viewer = viewerIn(body)
  const album = viewer.get()
  if (!album) return
  const photos = album.photos.map(photo => {
    if (!hasArrived(body, photo)) return photo
    const { message, at } = findPhoto(body, photo)
    return { ...(photosOf(message)[at] ?? photo), message, draft: keyOf(photo) }
  })
  viewer.set({ ...album, photos })
}

/** What can be done with a page of the viewer, beside saving. Each row leaves the viewer. */
export function photoMenu(body: ChatBody, photo: ChatPhoto): PopoverItem[] {
  const { chat, viewer, common } = body.text()
  const isThere = messageNow(body, photo.message.id) !== undefined
  const { message, at } = isThere ? findPhoto(body, photo) : { message: null, at: -1 }
  const { onForward, onRemovePhoto, onDelete, canDelete } = message
    ? messageRowsOf(message, body, at < 0 ? null : at)
    : {}
  const isFree = message && !body.now().guarded && !isDraft(message.id)

  const leaveFor = (act: (message: MessageView) => void) => () => {
    const go = () => {
      const { message } = findPhoto(body, photo)
      viewerIn(body).set(null)
      act(message)
    }
    void attempt(go, { title: '', otherwise: common.retry })
  }
  const items: (PopoverItem | false | null | undefined)[] = [
    {
      key: 'show',
      icon: 'chatbubble-outline',
      label: chat.showInChat,
      onPress: leaveFor(({ id }) => body.showMessage(id)),
    },
    isFree &&
      onForward && {
        key: 'forward',
        icon: 'arrow-redo-outline',
        label: chat.forwardAction,
        onPress: leaveFor(onForward),
      },
    onRemovePhoto && {
      key: 'remove',
      icon: 'trash-outline',
      label: viewer.deletePhoto,
      danger: true,
      onPress: leaveFor(onRemovePhoto),
    },
    !onRemovePhoto &&
      onDelete &&
      canDelete && {
        key: 'delete',
        icon: 'trash-outline',
        label: chat.deleteAction,
        danger: true,
        onPress: leaveFor(onDelete),
      },
  ]
  return items.filter(item => item !== false && item !== null && item !== undefined)
}
