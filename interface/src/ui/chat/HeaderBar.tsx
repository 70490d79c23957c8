/*
 * Gives the glass bar over the messages and the icon buttons in it; both only lay out and style
 * what they are handed, and keep no state.
 */
import type { ReactNode } from 'react'
import { Glass } from '@/ui/backdrop/Glass'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './ChatHeader.module.css'
import measures from './metrics.module.css'

/** The bar over messages: between its ways out it says whose they are. */
export const HeaderBar = ({ children }: { children: ReactNode }) => (
  <Glass className={measures.headerShell} contentClassName={`${measures.header} ${css.header}`}>
    {children}
  </Glass>
)

/**
 * The label is the button's only name for a screen reader, as nothing but an icon is drawn.
 */
export const Way = ({ icon, label, onPress }: { icon: IconName; label: string; onPress: () => void }) => (
  <Pressable
    className={`${measures.navIcon} ${css.way}`}
    hitSlop={4}
    accessibilityLabel={label}
    onPress={onPress}
  >
    <Icon name={icon} size={24} />
  </Pressable>
)
