import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { appActive } from '@/lib/app-active'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { StoryAuthor } from '@/lib/messenger/areas/stories'
import { sameRows } from '@/lib/messenger/same-fields'
import { createAlarms, every } from '@/lib/timers'
import { useContactNames, withStoryNames } from './contact-names'
import { useMessenger } from './context'
import { afterFirstList } from './prefetch'

const LIST_FIRST_MS = 3000
const EVERY_MS = 300_000
const ABSENCE_MS = 60_000
const AFTER_RETURN_MS = 6000

/** Who has stories now. */
export function useStories() {
  const api = useMessenger()
  const names = useContactNames()
  const [authors, setAuthors] = useState<readonly StoryAuthor[]>([])
  const [loading, setLoading] = useState(true)
  const latest = useRef(0)

  const reload = useCallback(async () => {
    const turn = ++latest.current
    // A failure leaves what is shown.
    const answer = await api.listStories().catch(() => null)
    if (turn !== latest.current) return
    if (answer) setAuthors(shown => (sameRows(shown, answer) ? shown : answer))
    setLoading(false)
  }, [api])

  useEffect(() => {
    const alarms = createAlarms()
    let leftAt: number | null = null
    const onActive = () => {
      if (!appActive.get()) leftAt = Date.now()
      else if (leftAt !== null && Date.now() - leftAt >= ABSENCE_MS)
        alarms.set('return', AFTER_RETURN_MS, reload)
    }
    const dropAnswers = () => {
      latest.current += 1
    }
    const stops = [
      api.mode === 'online' ? afterFirstList(reload, LIST_FIRST_MS) : void reload(),
      every(EVERY_MS, reload),
      appActive.subscribe(onActive),
      onAccountLeft(() => {
        dropAnswers()
        setAuthors([])
      }),
      alarms.stopAll,
      dropAnswers,
    ]
    return () => {
      for (const stop of stops) stop?.()
    }
  }, [api, reload])

  return { authors: useMemo(() => withStoryNames(authors, names), [authors, names]), loading, reload }
}
