/*
 * Puts the tab screens between the bars: a top bar in a wide window, otherwise a bottom bar that
 * goes away in select mode, plus the bare search key.
 */
import { useWideNav } from '@/lib/layout'
import { useAuth } from '@/providers/auth/auth'
import { useSelectMode } from '@/providers/messenger/select-mode'
import { TabScreens } from '@/router/tab-screens'
import { BottomBar } from './BottomBar'
import { SearchKey } from './DeskSearch'
import { TopBar } from './TopBar'

/** The tab screens, and the bar that fits the window. */
export function TabShell() {
  const { loading, profile } = useAuth()
  const wide = useWideNav()
  const selecting = useSelectMode()
  // While loading, the shell already shows without a profile.
  if (!loading && !profile) return null
  return (
    <>
      {wide ? <TopBar /> : <SearchKey />}
      <TabScreens />
      {!wide && !selecting && <BottomBar />}
    </>
  )
}
