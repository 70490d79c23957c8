import { useEffect, useEffectEvent } from 'react'
import { appActive } from '@/lib/app-active'

/** Runs before what is typed could be lost: when the page is hidden or left, and when the view goes. */
export function useSaveOnLeave(save: () => void) {
  const latest = useEffectEvent(save)
  useEffect(() => {
    const run = () => latest()
    const stop = appActive.subscribe(() => appActive.get() || run())
    addEventListener('pagehide', run)
    return () => {
      stop()
      removeEventListener('pagehide', run)
      run()
    }
  }, [])
}
