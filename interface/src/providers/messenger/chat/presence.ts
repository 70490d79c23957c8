import { appActive } from '@/lib/app-active'
import { desktopWindowState, isDesktopApp } from '@/lib/desktop/desktop'
import { isHere } from '@/lib/here'
import { readsBlocked } from '@/lib/reads-gate'

/** The page can be seen, also when the person works in another window: worth keeping up to date. */
export const inForeground = () => appActive.get() && (!isDesktopApp() || desktopWindowState() === 'shown')

/** The person sees what is on the screen, so that it counts as read. */
export const canRead = () => !readsBlocked() && (isDesktopApp() ? isHere() : appActive.get())
