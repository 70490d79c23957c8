import type { UiDictionary } from '@/i18n/dictionary'
import type { fill } from '@/i18n/fill'
import { copyText } from '@/lib/clipboard'
import { notice } from '@/lib/dialogs'
import { wasCancelled } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { inviteLink } from '@/lib/links/invite'
import { askPushOnce, pushStringsFrom } from '@/lib/push/system'
import { hasShareSheet } from '@/lib/share-sheet'

/** Sends one's own link, or copies it where the system can't send. False: the person changed their mind. */
export async function shareInvite(
  velmoId: string,
  text: UiDictionary,
  fillIn: typeof fill,
): Promise<boolean> {
  const link = inviteLink(velmoId)
  const copy = async () => {
    const copied = await copyText(link)
    haptics.tap()
    // Where the browser refuses, the link is there to be copied by hand.
    notice(copied ? text.invite.copied : link)
    return true
  }
  if (!hasShareSheet()) return copy()
  try {
    await navigator.share({ text: fillIn(text.invite.shareText, { link }) })
  } catch (error) {
    return wasCancelled(error) ? false : copy()
  }
  await askPushOnce(pushStringsFrom(text.settings))
  return true
}
