import type { fill } from '@/i18n/fill'
import { loadAllTexts } from '@/i18n/start'
import type { StartTexts } from '@/i18n/start-texts'
import { inviteLink } from '@/lib/links/invite'
import { askPushOnce, pushStringsFrom } from '@/lib/push/system'
import { shareLink } from '@/lib/share-sheet'

/** Sends one's own link, or copies it where the system can't send. False: the person changed their mind. */
export async function shareInvite(velmoId: string, text: StartTexts, fillIn: typeof fill): Promise<boolean> {
  const link = inviteLink(velmoId)
  const shared = await shareLink(link, text.invite.copied, fillIn(text.invite.shareText, { link }))
  if (shared === 'sent') await askPushOnce(pushStringsFrom((await loadAllTexts()).settings))
  return shared !== 'cancelled'
}
