import { useEffect, useState } from 'react'
import { photosOf } from '@/lib/media-kinds/photos'
import type { MessageView } from '@/lib/messenger/records/message'
import { useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'
import { useCloseWhenGone } from '@/ui/chat/useCloseWhenGone'
import {
  type ChatPhoto,
  countArrived,
  isTakenOut,
  openPhotos,
  photoMenu,
  takeArrived,
  viewerIn,
} from './chat-album'
import {
  canReplace,
  closeEditor,
  deliverEdit,
  deliverFromEditor,
  editFromMenu,
  editingIn,
  editLabel,
} from './chat-edits'
import { PhotoEditModal, PhotoViewer } from './entry'

/** Whether it was ever so: what was opened once stays, to fade away. */
function useEver(now: boolean) {
  const [ever, set] = useState(now)
  if (now && !ever) set(true)
  return ever
}

/** So long after the chat: the first press on a photo then waits for nothing, also without a network. */
const WARM_MS = 1500

/** Closes the viewer with the photo in front, or with its message. */
function UntilGone({ photo }: { photo?: ChatPhoto }) {
  const body = useBody()
  const viewer = viewerIn(body)
  useCloseWhenGone([photo?.message], () => viewer.set(null))
  const takenOut = body.use(() => photo !== undefined && isTakenOut(body, photo))
  useEffect(() => {
    if (takenOut) viewer.set(null)
  }, [viewer, takenOut])
  return null
}

/** All photos of the chat, from the one that was pressed. */
function ChatPhotos() {
  const body = useBody()
  const viewer = viewerIn(body)
  const album = useStore(viewer)
  const isOpen = album !== null
  const locked = body.use(now => now.guarded)
  const arrived = body.use(() => (album ? countArrived(body, album) : 0))
  useEffect(() => {
    if (arrived) takeArrived(body)
  }, [arrived, body])
  const wanted = useEver(isOpen)
  useEffect(() => later(WARM_MS, PhotoViewer.warm), [])
  useEffect(() => (isOpen ? body.open('photos', () => viewer.set(null)) : undefined), [body, isOpen, viewer])
  return (
    wanted && (
      <PhotoViewer
        album={album}
        locked={locked}
        onClose={() => viewer.set(null)}
        footFor={index => <UntilGone photo={album?.photos[index]} />}
        menuFor={index => photoMenu(body, album!.photos[index]!)}
        onEdited={(index, photo) => deliverEdit(body, album!.photos[index]!, photo)}
        doneLabelFor={index => editLabel(body, album?.photos[index])}
      />
    )
  )
}

/** The editor of a photo whose menu was open. */
function PhotoFromMenu() {
  const body = useBody()
  const open = useStore(editingIn(body))
  const wanted = useEver(open !== null)
  return (
    wanted && (
      <PhotoEditModal
        photo={open?.draft ?? null}
        doneLabel={body.text().common.save}
        onClose={() => closeEditor(body)}
        onDone={photo => deliverFromEditor(body, photo)}
      />
    )
  )
}

const Over = () => (
  <>
    <ChatPhotos />
    <PhotoFromMenu />
  </>
)

/** For the photo that the menu was asked for, or the only one. */
function editRow(message: MessageView, body: ChatBody, held: number | null) {
  const photos = photosOf(message)
  const photo = photos[held ?? (photos.length === 1 ? 0 : -1)]
  if (!photo || !canReplace(body, message)) return {}
  return {
    onEditPhoto: (message: MessageView) => void editFromMenu(body, { ...photo, message }),
  }
}

export const part = chatPart({
  actions: body => ({
    onOpenPhoto: id => openPhotos(body, id, 0),
    onOpenAlbum: (id, index) => openPhotos(body, id, index),
  }),
  messageRows: editRow,
  Over,
})
