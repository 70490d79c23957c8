/*
 * Loads the full texts, asks about push with their settings part, and gives the background hint
 * after that has resolved.
 */
import { loadAllTexts } from '@/i18n/start'
import { backgroundHintOnce } from '@/lib/push/background-hint'
import { askPushAtStart } from '@/lib/push/permission'
import { pushStringsFrom } from '@/lib/push/system'

export async function askForPush() {
  const { settings } = await loadAllTexts()
  await askPushAtStart(pushStringsFrom(settings))
  backgroundHintOnce(settings, settings.pushAskLater)
}
