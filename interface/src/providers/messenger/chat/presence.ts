import { appActive } from '@/lib/app-active'
import { isDesktopApp } from '@/lib/desktop/desktop'
import { isHere } from '@/lib/here'
import { readsBlocked } from '@/lib/reads-gate'

/** The person sees what is on the screen, so that it counts as read. */
export const canRead = () => !readsBlocked() && (isDesktopApp() ? isHere() : appActive.get())
