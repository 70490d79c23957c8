import { datedName, readableCopy, saveFile } from '@/features/files/entry'
import { attempt } from '@/lib/attempt'
import { makePreview, shrinkPhoto } from '@/lib/media/shrink'
import { isForwarded } from '@/lib/media-kinds/origin'
import { photosOf } from '@/lib/media-kinds/photos'
import { accountScope } from '@/lib/messenger/account-scope'
import { isDraft } from '@/lib/messenger/ids'
import { canDo } from '@/lib/messenger/not-ready'
import type { MessageView } from '@/lib/messenger/records/message'
import { may } from '@/lib/messenger/rights'
import { createStore } from '@/lib/store'
import { showToast } from '@/lib/toast'
import type { ChatBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { perChat } from '@/ui/chat/parts'
import { type ChatPhoto, findPhoto, viewerIn } from './chat-album'
import type { PhotoDraft } from './editor/photo-draft'
import { editKeyOf, keyOf } from './viewer/album'

/** Whether an edited photo can take the place of one of this message. */
export function canReplace(body: ChatBody, message: MessageView | undefined) {
  if (!message || !canDo(body.api(), 'replaceMessagePhoto')) return false
  const { id, status, viewOnce, imported, sticker, mine } = message
  const { conversation, canCompose } = body.now()
  if (!canCompose || isDraft(id) || status === 'pending' || status === 'failed') return false
  if (viewOnce || isForwarded(message) || imported || sticker) return false
  return mine || (conversation?.kind === 'channel' && may(conversation, 'edit'))
}

/** Says what `deliverEdit` will do. */
export function editLabel(body: ChatBody, photo: ChatPhoto | undefined) {
  const { common, chat } = body.text()
  if (photo && canReplace(body, messageNow(body, photo.message.id))) return common.save
  return body.now().canCompose ? chat.send : undefined
}

/** Puts an edited photo in the place of the old one, else sends it, and else saves it. Answers what to say. */
export async function deliverEdit(body: ChatBody, photo: ChatPhoto, edited: PhotoDraft): Promise<string> {
  const { viewer } = body.text()
  const { message, at } = findPhoto(body, photo)
  const { session, canCompose } = body.now()
  const replaces = at >= 0 && canReplace(body, message)
  if (!replaces && !canCompose) {
    await saveFile({ url: edited.uri, name: `${datedName()}.jpg` })
    return viewer.saved
  }
  const stillMine = accountScope(body.api())
  const [small, preview] = await Promise.all([shrinkPhoto(edited), makePreview(edited)])
  // It would go out under the next account's name.
  if (!stillMine()) throw new Error('account_left')
  if (!replaces) {
    await session.sendPhoto({ ...small, preview })
    const isUnsent = ({ status, attachment }: MessageView) =>
      status === 'failed' && attachment?.url === small.uri
    // The chat keeps it and has said why.
    return body.now().session.messages.some(isUnsent) ? '' : viewer.sentEdited
  }
  try {
    await session.replacePhoto(message.id, keyOf(photosOf(message)[at]!), { ...small, preview })
  } catch (error) {
    URL.revokeObjectURL(small.uri)
    throw error
  }
  showReplaced(body, photo, at)
  return viewer.replaced
}

/** The viewer may still have the old one. */
function showReplaced(body: ChatBody, old: ChatPhoto, at: number) {
  const viewer = viewerIn(body)
  const album = viewer.get()
  const message = messageNow(body, old.message.id)
  const fresh = message && photosOf(message)[at]
  if (!album || !fresh) return
  // It may have arrived while it was edited.
  const isOld = (each: ChatPhoto) => each === old || (each.draft && each.draft === editKeyOf(old))
  const photos = album.photos.map(each => (isOld(each) ? { ...fresh, message } : each))
  viewer.set({ ...album, photos })
}

type Editing = { photo: ChatPhoto; draft: PhotoDraft }

/** The photo that is edited from its message's menu. */
export const editingIn = perChat(() => createStore<Editing | null>(null))

export function closeEditor(body: ChatBody) {
  const { photo, draft } = editingIn(body).get() ?? {}
  if (draft && draft.uri !== photo?.url) URL.revokeObjectURL(draft.uri)
  editingIn(body).set(null)
}

export async function editFromMenu(body: ChatBody, photo: ChatPhoto) {
  const { photoEdit, common } = body.text()
  const open = async () => {
    const uri = await readableCopy(photo.url)
    // Another one came first, and may have been drawn on.
    if (!editingIn(body).get()) editingIn(body).set({ photo, draft: { uri, width: 0, height: 0 } })
    else if (uri !== photo.url) URL.revokeObjectURL(uri)
  }
  await attempt(open, { title: photoEdit.failed, otherwise: common.retry })
}

/** The editor stays open, with all that was drawn, until the photo has arrived. */
export async function deliverFromEditor(body: ChatBody, edited: PhotoDraft) {
  const { photo } = editingIn(body).get() ?? {}
  if (!photo) return
  const { viewer, common } = body.text()
  const deliver = async () => {
    const text = await deliverEdit(body, photo, edited)
    if (text) showToast({ text })
  }
  const arrived = await attempt(deliver, { title: viewer.editFailed, otherwise: common.retry })
  URL.revokeObjectURL(edited.uri)
  if (arrived) closeEditor(body)
}
