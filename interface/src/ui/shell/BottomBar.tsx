/*
 * Draws the tab list in a glass bar, with a lens behind the active tab. The lens gets the number
 * of tabs and the active index as CSS variables, so the style sheet can place it without any
 * measuring here.
 */
import type { CSSProperties } from 'react'
import { BAR_HEIGHT } from '@/lib/layout'
import { useTabs } from '@/lib/tabs'
import { Glass } from '@/ui/backdrop/Glass'
import { TabStop } from '@/ui/kit/TabStop'
import css from './BottomBar.module.css'
import { Tabs, useActiveTab } from './tabs'

/** The tabs of a narrow window, floating over the content. */
export function BottomBar() {
  const tabs = useTabs()
  // The index counts within the chosen tabs; a hidden tab's address gives 0, as `useActiveTab`
  // falls back to the first.
  const lens = { '--tabs': tabs.length, '--active': tabs.indexOf(useActiveTab()) } as CSSProperties
  return (
    <Glass
      strong
      radius={BAR_HEIGHT / 2}
      className={css.bar}
      contentClassName={css.inside}
      style={{ height: BAR_HEIGHT }}
      role="navigation"
    >
      <TabStop className={css.row} role="tablist">
        <span className={css.lens} style={lens} />
        <Tabs iconSize={24} look={css} />
      </TabStop>
    </Glass>
  )
}
