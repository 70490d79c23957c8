import { copyText } from './clipboard'
import { isDesktopApp } from './desktop/desktop'
import { notice } from './dialogs'
import { wasCancelled } from './errors/errors'
import { haptics } from './haptics'
import { stripBidi } from './text/safety'

/** Whether the system offers to send something to another app. */
export const hasShareSheet = () => !isDesktopApp() && typeof globalThis.navigator?.share === 'function'

/** Hands a link, in a text if there is one, to another app, or copies it where the system can't. */
export async function shareLink(
  link: string,
  copied: string,
  text = link,
): Promise<'sent' | 'copied' | 'cancelled'> {
  if (hasShareSheet())
    try {
      // A mark of direction would stick to the link.
      await navigator.share({ text: stripBidi(text) })
      return 'sent'
    } catch (error) {
      if (wasCancelled(error)) return 'cancelled'
    }
  await copyLink(link, copied)
  return 'copied'
}

/** Copies what others find somebody or something by. Where the browser refuses, it is there to be copied by hand. */
export async function copyLink(link: string, copied: string) {
  const done = await copyText(link)
  haptics.tap()
  notice(done ? copied : link)
}
