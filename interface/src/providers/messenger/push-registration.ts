import { shownTexts } from '@/i18n/start'
import { lockSnapshot } from '@/lib/lock/lock'
import { refreshPushToken, setPushLanguage } from '@/lib/push/push'
import { systemNotifications } from '@/lib/push/system'
import { later } from '@/lib/timers'

const FIRST_MS = 2500

/** Where the system has notifications: tells the server where they go, and the system what stands under them. */
export function registerForPush(): () => void {
  const system = systemNotifications()
  if (!system) return () => {}
  let language: string | undefined
  let stopWaiting = () => {}

  async function follow() {
    const { start, all } = shownTexts.get()!
    if (start.pushLanguage !== language) {
      language = start.pushLanguage
      void setPushLanguage(language)
      stopWaiting()
      stopWaiting = later(FIRST_MS, () => void refreshPushToken())
    }
    if (!all) return
    const { replyStringsFrom } = await import('@/lib/push/replies')
    // What is locked can't be answered in.
    system!.setCategories(replyStringsFrom(all.text.pushReply), { reply: !lockSnapshot.get().enabled })
  }
  void follow()
  const stops = [shownTexts.subscribe(() => void follow()), lockSnapshot.subscribe(() => void follow())]
  return () => {
    stopWaiting()
    for (const stop of stops) stop()
  }
}
