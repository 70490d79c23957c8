import { changeUnsentMedia } from '@/lib/drafts/unsent-media'
import { moveUnsentText } from '@/lib/drafts/unsent-texts'
import { errorText } from '@/lib/errors/errors'
import type { MessengerApi } from '@/lib/messenger/api'
import { addSent, changeMessage, replaceDraft, withoutMessages } from '@/lib/messenger/chat-merge'
import { newDraftId, readChatKey } from '@/lib/messenger/ids'
import { releaseDraftMedia } from '@/lib/messenger/open-chats'
import type { MessageView } from '@/lib/messenger/records/message'
import { forgetUnsent, keepUnsent, noteSent, REFUSALS, UNSENT, unsentOf } from '@/lib/messenger/send-queue'
import { serverNowIso } from '@/lib/server-time'
import { changeSent, isShown, type Room } from './room'
import { gotLost, isWithdrawn, takeBack } from './withdrawals'

/** What one chat has on its way, whether it is open or not. */
export function outboxOf(chatKey: string) {
  /** It may have moved since it was written. */
  const placeOf = (draftId: string) => UNSENT.get(draftId)?.chatKey ?? chatKey
  function change(draftId: string, fields: Partial<MessageView>) {
    const place = placeOf(draftId)
    const unsent = UNSENT.get(draftId)
    if (unsent) keepUnsent(place, { ...unsent.message, ...fields })
    changeSent(place, draftId, shown => changeMessage(shown, draftId, () => fields))
  }
  function drop(draftId: string) {
    const place = placeOf(draftId)
    forgetUnsent(draftId)
    changeSent(place, draftId, shown => withoutMessages(shown, [draftId]))
  }
  /** A video may have got its poster since. */
  const latest = (draft: MessageView) => UNSENT.get(draft.id)?.message ?? draft

  return {
    placeOf,
    /** Asked when it goes out: its topic may have been deleted meanwhile. */
    topicOf: (draft: MessageView) => readChatKey(placeOf(draft.id)).topicId ?? null,
    change,
    drop,
    /** A message of an earlier start. */
    takeUp(draft: MessageView) {
      keepUnsent(chatKey, draft)
      changeSent(chatKey, draft.id, shown => [...shown, draft])
    },
    /** `isTimed`: what was sent has the server's time. */
    replace(draft: MessageView, sent: MessageView, api: MessengerApi, isTimed = false) {
      const place = placeOf(draft.id)
      releaseDraftMedia(latest(draft), sent)
      if (isWithdrawn(draft.id))
        return void takeBack({ draftId: draft.id, chatKey: place, messageId: sent.id, at: Date.now() }, api)
      // It may have come by itself before the answer: a row of the list can't take another one's name.
      if (isShown(place, draft.id, sent.id)) forgetUnsent(draft.id)
      else noteSent(draft.id, sent.id)
      changeSent(place, draft.id, (shown, hasOlder) =>
        replaceDraft(shown, draft.id, sent, { hasOlder, isTimed }),
      )
    },
    /** It stays in the list, to be sent again or given up. */
    fail(draft: MessageView, error: unknown) {
      if (gotLost(error)) REFUSALS.delete(draft.id)
      else REFUSALS.set(draft.id, errorText(error))
      change(draft.id, { status: 'failed', uploadProgress: undefined })
    },
  }
}

/** What waits under one `chatKey` waits under the other from now on, also after the next start. */
export function moveUnsent(from: string, to: string) {
  for (const message of unsentOf(from)) {
    changeSent(from, message.id, shown => withoutMessages(shown, [message.id]))
    moveUnsentText(message.id, to)
    changeUnsentMedia(message.id, { chatKey: to })
    outboxOf(to).takeUp(message)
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
        createdAt: serverNowIso(),
        mine: true,
        status: 'pending',
        replyToId: null,
        ...fields,
      }
      keepUnsent(room.placeFor(draft.replyToId ?? null), draft)
      append(shown => [...shown, draft])
      return draft
    },
    /** What was sent without having been shown before. */
    showSent: (sent: MessageView) => append((shown, hasOlder) => addSent(shown, sent, hasOlder)),
  }
}
