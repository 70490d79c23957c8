import type { CSSProperties, ReactNode } from 'react'
import { useBottomEdge, useTabBarSpace, useWideNav } from '@/lib/layout'
import { useEscapeSteps } from '@/router/back'
import { usePlace } from '@/router/router'
import { isTab } from '@/router/routes'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { NavHeader } from './NavHeader'
import css from './Screen.module.css'
import { ScreenHeader } from './ScreenHeader'
import { ScrollColumn, walkOn } from './ScrollColumn'

export type ScreenProps = {
  title: string
  /** At the end of the header. */
  right?: ReactNode
  /** Stay in view above and below what scrolls: a search, tabs, the main button. */
  top?: ReactNode
  foot?: ReactNode
  narrow?: boolean
  /** As wide as the window, for pictures. */
  wide?: boolean
  /** In place of the app's own. */
  backdrop?: ReactNode
  /** Colour of the header, where the backdrop isn't the app's. */
  tint?: string
  /** Names a cross in place of the arrow back. */
  close?: string
  /** Closes the pane that the screen stands in; without it the way back is the router's. */
  onClose?: () => void
  children?: ReactNode
}

/** A screen with its header and its scrolling column, clear of the window's edges and of the tab bar. */
export function Screen(props: ScreenProps) {
  const {
    title,
    right,
    top,
    foot,
    narrow,
    wide,
    backdrop = <Backdrop />,
    tint,
    close,
    onClose,
    children,
  } = props
  const inTabs = isTab(usePlace().route)
  const underBar = useWideNav() && inTabs
  const edge = useBottomEdge()
  const barSpace = useTabBarSpace()
  const leave = () => {
    onClose?.()
    return true
  }
  useEscapeSteps([leave], onClose !== undefined)
  const Element = onClose ? 'section' : 'main'
  const end = `${inTabs ? barSpace : edge}px`
  return (
    <Element
      className={`${css.screen} ${narrow ? css.narrow : wide ? css.wide : ''} ${onClose || underBar ? '' : css['below-window']}`}
      style={{ '--end': foot ? undefined : end } as CSSProperties}
      aria-label={title}
      onKeyDown={walkOn}
    >
      {backdrop}
      {inTabs && !onClose ? (
        <ScreenHeader title={title} right={right} />
      ) : (
        <NavHeader title={title} tint={tint} right={right} onBack={onClose} close={close} />
      )}
      {top && <div className={css.top}>{top}</div>}
      <ScrollColumn>{children}</ScrollColumn>
      {foot && (
        <div className={css.foot} style={{ '--end': end } as CSSProperties}>
          {foot}
        </div>
      )}
    </Element>
  )
}
