import type { ReactNode } from 'react'
import { DESKTOP_TITLE_BAR, isDesktopMac } from '@/lib/desktop/desktop'
import css from './DesktopFrame.module.css'

/** On macOS the window has no title bar of its own: this strip drags it, and its buttons stand in there. */
export function DesktopFrame({ children }: { children: ReactNode }) {
  if (!isDesktopMac()) return children
  return (
    <div className={css.frame}>
      <div className={css.strip} style={{ height: DESKTOP_TITLE_BAR }} data-velmo-titlebar="" />
      {children}
    </div>
  )
}
