import { useCallback } from 'react'
import { useI18n } from '@/i18n/i18n'
import { backgroundHintOnce } from '@/lib/push/background-hint'
import { askPushAtStart } from '@/lib/push/permission'
import { pushStringsFrom } from '@/lib/push/system'
import { later } from '@/lib/timers'
import { reviewMoment } from '@/providers/messenger/review-signals'
import { useFocusEffect } from '@/router/router'
import { lockSnapshot } from '@/ui/lock/lock'

const ASK_AFTER_MS = 2000

/** The list is where the person is asked what a phone's system wants to know, once they have had a look at it. */
export function useListMoments() {
  const { settings } = useI18n().text
  const begin = useCallback(() => {
    if (lockSnapshot.get().locked) return
    reviewMoment('chats')
    return later(ASK_AFTER_MS, async () => {
      await askPushAtStart(pushStringsFrom(settings))
      backgroundHintOnce(settings, settings.pushAskLater)
    })
  }, [settings])
  useFocusEffect(begin)
}
