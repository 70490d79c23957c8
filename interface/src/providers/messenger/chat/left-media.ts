import { loadAllTexts } from '@/i18n/start'
import { askWhileSeen } from '@/lib/app-active'
import { isUnsentMediaGone, readUnsentMedia } from '@/lib/drafts/unsent-media'
import { isUnsentTextGone } from '@/lib/drafts/unsent-texts'
import { untilLoaded } from '@/lib/late-code'
import { shrinkPhoto } from '@/lib/media/shrink'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { FAILED_UPLOADS, keepFailed, releaseDraftMedia } from '@/lib/messenger/open-chats'
import { DRAFT_SEND_IDS, FILES_IN_USE, REFUSALS, UNSENT } from '@/lib/messenger/send-queue'
import { listsAnswered } from '@/providers/messenger/chat-list/answered'
import { outboxOf } from './outbox'

/**
 * Media that were on their way when the page was closed or the account left stand in their chats as not sent, unless
 * they arrived after all.
 */
async function bringBackMedia(api: MessengerApi) {
  const stillMine = accountScope(api)
  async function findSent(chatKey: string, draftId: string, file: string) {
    const sent = await api.messageWithFile(file).catch(() => null)
    if (sent && stillMine()) outboxOf(chatKey).drop(draftId)
  }
  const left = await readUnsentMedia()
  if (!left.length) return
  const { chat } = await untilLoaded(loadAllTexts)
  if (!stillMine()) return
  for (const { chatKey, message, upload, file } of left) {
    outboxOf(chatKey).takeUp({ ...message, status: 'failed', uploadProgress: undefined })
    if (file) {
      FILES_IN_USE.set(message.id, file)
      void findSent(chatKey, message.id, file)
    }
    if (!upload) {
      REFUSALS.set(message.id, chat.uploadCutOff)
      continue
    }
    const album = 'album' in upload && { album: { ...upload.album, prepare: shrinkPhoto } }
    keepFailed(message.id, { ...upload, ...album })
  }
}

const failed = (draftId: string) => {
  const unsent = UNSENT.get(draftId)
  return unsent?.message.status === 'failed' ? unsent : null
}

/** Or what another tab has sent or given up would stand here as not sent for good. */
function leaveToOtherTabs(api: MessengerApi): () => void {
  const stillMine = accountScope(api)
  return listsAnswered.subscribe(async () => {
    for (const draftId of [...UNSENT.keys()]) {
      if (!failed(draftId) || !(isUnsentTextGone(draftId) || (await isUnsentMediaGone(draftId)))) continue
      const unsent = stillMine() && failed(draftId)
      if (!unsent) continue
      outboxOf(unsent.chatKey).drop(draftId)
      releaseDraftMedia(unsent.message)
      FAILED_UPLOADS.delete(draftId)
      DRAFT_SEND_IDS.delete(draftId)
    }
  })
}

/** What earlier pages have left unsent, and from then on what other tabs leave, send or give up. */
export function followLeftMedia(api: MessengerApi): () => void {
  let reading = bringBackMedia(api)
  const readAgain = () => {
    // Without locks nobody knows what another tab still sends. Two readings at once would both find the same.
    if (navigator.locks) reading = reading.then(() => bringBackMedia(api))
  }
  const stops = [askWhileSeen(readAgain), leaveToOtherTabs(api)]
  return () => {
    for (const stop of stops) stop()
  }
}
