import { useSyncExternalStore } from 'react'
import { useAppActive } from '@/lib/app-active'
import { desktopWindowState, watchDesktopWindow } from '@/lib/desktop/desktop'
import { useFocused } from '@/router/router'

/** Whether nobody can see this screen; the desktop window's page counts as visible even when it is not. */
export function useOutOfSight() {
  const active = useAppActive()
  const focused = useFocused()
  const windowState = useSyncExternalStore(watchDesktopWindow, desktopWindowState)
  return !active || !focused || windowState !== 'shown'
}
