import { appActive } from '@/lib/app-active'
import { desktopWindowState, watchDesktopWindow } from '@/lib/desktop/desktop'

// Orbits stand in every row: each asking for itself would draw them all anew whenever the window is hidden.
const tell = () =>
  document.documentElement.toggleAttribute(
    'data-unseen',
    !appActive.get() || desktopWindowState() !== 'shown',
  )

appActive.subscribe(tell)
watchDesktopWindow(tell)
tell()
