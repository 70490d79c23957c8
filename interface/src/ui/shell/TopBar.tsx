/*
 * Lays out the brand, the tabs, the search field and the profile menu in one header. Its height
 * grows by the safe area at the top, so a notch doesn't eat into the bar's own height; without an
 * inset it is `TOP_BAR_H`.
 */
import { TOP_BAR_H } from '@/lib/layout'
import { VelmoMark } from '@/ui/brand/VelmoMark'
import { TabStop } from '@/ui/kit/TabStop'
import { DeskSearch } from './DeskSearch'
import { ProfileMenu } from './ProfileMenu'
import css from './TopBar.module.css'
import { Tabs } from './tabs'

/** Navigation and search across the top of a wide window. */
export function TopBar() {
  return (
    <nav className={css.way}>
      <header className={css.bar} style={{ height: `calc(${TOP_BAR_H}px + env(safe-area-inset-top, 0px))` }}>
        <span className={css.brand}>
          <VelmoMark size={30} />
          Velmo
        </span>
        <TabStop className={css.tabs} role="tablist">
          <Tabs iconSize={17} look={css} />
        </TabStop>
        <DeskSearch />
        <ProfileMenu />
      </header>
    </nav>
  )
}
