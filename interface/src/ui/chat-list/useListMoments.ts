import { useCallback } from 'react'
import { untilLoaded } from '@/lib/late-code'
import { lockSnapshot } from '@/lib/lock/lock'
import { pushAskable } from '@/lib/push/system'
import { useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { reviewMoment } from '@/providers/messenger/review-signals'
import { useFocusEffect } from '@/router/router'

const ASK_AFTER_MS = 2000

/** The list is where the person is asked what a phone's system wants to know, once they have had a look at it. */
export function useListMoments() {
  const locked = useStore(lockSnapshot, ({ locked }) => locked)
  const begin = useCallback(() => {
    if (locked) return
    reviewMoment('chats')
    if (!pushAskable()) return
    return later(ASK_AFTER_MS, async () => {
      const { askForPush } = await untilLoaded(() => import('./ask-for-push'))
      await askForPush()
    })
  }, [locked])
  useFocusEffect(begin)
}
