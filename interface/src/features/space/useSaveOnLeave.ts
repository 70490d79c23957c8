import { useEffect, useEffectEvent } from 'react'
import { appActive } from '@/lib/app-active'
import { textOf } from '@/router/params'
import { stack } from '@/router/router'
import { dropUntouched } from './docs/store'

/**
 * Saves before what is typed could be lost: when the page is hidden or left, and when the view goes. Leaving the window
 * counts too: a second one with the same document would save over it. A document that was begun and left as it was goes
 * at once, so that no row vanishes from the list after the screen has.
 */
export function useSaveOnLeave(owner: string, id: string, save: () => void) {
  const latest = useEffectEvent(save)
  useEffect(() => {
    const run = () => latest()
    const stop = appActive.subscribe(() => appActive.get() || run())
    addEventListener('pagehide', run)
    addEventListener('blur', run)
    const stopFollowing = stack.subscribe(() => {
      if (stack.get().some(({ params }) => textOf(params.id) === id)) return
      run()
      dropUntouched(owner, id)
    })
    return () => {
      stop()
      stopFollowing()
      removeEventListener('pagehide', run)
      removeEventListener('blur', run)
      run()
    }
  }, [owner, id])
}
