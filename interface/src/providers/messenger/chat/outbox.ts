import { errorText, isNetworkError } from '@/lib/errors/errors'
import type { MessengerApi } from '@/lib/messenger/api'
import { addSent, changeMessage, replaceDraft, withoutMessages } from '@/lib/messenger/chat-merge'
import { newDraftId } from '@/lib/messenger/ids'
import { releaseDraftMedia } from '@/lib/messenger/open-chats'
import type { MessageView } from '@/lib/messenger/records/message'
import { forgetUnsent, keepUnsent, noteSent, REFUSALS, UNSENT } from '@/lib/messenger/send-queue'
import { changeSent, isShown, type Room } from './room'
import { isWithdrawn, takeBack } from './withdrawals'

/** What one chat has on its way, whether it is open or not. */
export function outboxOf(chatKey: string) {
  function change(draftId: string, fields: Partial<MessageView>) {
    const unsent = UNSENT.get(draftId)
    if (unsent) keepUnsent(chatKey, { ...unsent.message, ...fields })
    changeSent(chatKey, draftId, shown => changeMessage(shown, draftId, () => fields))
  }
  function drop(draftId: string) {
    forgetUnsent(draftId)
    changeSent(chatKey, draftId, shown => withoutMessages(shown, [draftId]))
  }
  /** A video may have got its poster since. */
  const latest = (draft: MessageView) => UNSENT.get(draft.id)?.message ?? draft

  return {
    change,
    drop,
    /** A message of an earlier start. */
    takeUp(draft: MessageView) {
      keepUnsent(chatKey, draft)
      changeSent(chatKey, draft.id, shown => [...shown, draft])
    },
    replace(draft: MessageView, sent: MessageView, api: MessengerApi) {
      releaseDraftMedia(latest(draft), sent)
      if (isWithdrawn(draft.id, sent.id)) return void takeBack(chatKey, sent.id, api)
      // It may have come by itself before the answer: a row of the list can't take another one's name.
      if (isShown(chatKey, sent.id)) forgetUnsent(draft.id)
      else noteSent(draft.id, sent.id)
      changeSent(chatKey, draft.id, (shown, hasOlder) => replaceDraft(shown, draft.id, sent, hasOlder))
    },
    giveUp(draft: MessageView) {
      releaseDraftMedia(latest(draft))
      drop(draft.id)
    },
    /** It stays in the list, to be sent again or given up. */
    fail(draft: MessageView, error: unknown) {
      if (isNetworkError(error)) REFUSALS.delete(draft.id)
      else REFUSALS.set(draft.id, errorText(error))
      change(draft.id, { status: 'failed', uploadProgress: undefined })
    },
  }
}

export type Outbox = ReturnType<typeof createOutbox>

/** What is on its way: shown at once, until the server's message takes its place or it fails. */
export function createOutbox(room: Room) {
  /** Under an old message it would seem to belong to the old talk. */
  function append(next: Parameters<Room['change']>[0]) {
    if (room.now().hasNewer) room.around.leaveFocus()
    else room.change(next)
  }
  return {
    ...outboxOf(room.key),
    show(fields: Partial<MessageView>): MessageView {
      const draft: MessageView = {
        id: newDraftId(),
        body: '',
        senderId: 'me',
        createdAt: new Date().toISOString(),
        mine: true,
        status: 'pending',
        replyToId: null,
        ...fields,
      }
      keepUnsent(room.key, draft)
      append(shown => [...shown, draft])
      return draft
    },
    /** What was sent without having been shown before. */
    showSent: (sent: MessageView) => append((shown, hasOlder) => addSent(shown, sent, hasOlder)),
  }
}
