/*
 * Keeps a section mounted for each tab visited since the layout was mounted, and makes only the
 * shell's current route reachable. The shell comes from the place context, and each tab gets a
 * place of its own built from what the shell remembers for it.
 */
import { use, useMemo, useState } from 'react'
import { useFocusReturn } from './focus-return'
import { PlaceContext, useFocused } from './router'
import type { TabRoute } from './routes'
import css from './screen-stack.module.css'
import { ScreenView } from './screen-view'
import type { Screen } from './stack'

type Props = { shell: Screen; route: TabRoute; front: boolean; focused: boolean }

function TabView({ shell, route, front, focused }: Props) {
  const { key } = shell
  const params = shell.tabs?.[route]
  // The place stays the same object until this tab's own parameters change, so a switch between
  // other tabs does not redraw the readers of its context.
  const place = useMemo(() => ({ key, route, params: params ?? {} }), [key, route, params])
  return (
    <section
      ref={useFocusReturn(front)}
      className={css.card}
      data-covered={!front || undefined}
      inert={!front}
    >
      <ScreenView place={place} focused={focused} />
    </section>
  )
}

/** The tab that is chosen; those visited before stay as they were left. Stands in the tab shell's layout. */
export function TabScreens() {
  const shell = use(PlaceContext) as Screen & { route: TabRoute }
  const shellFocused = useFocused()
  const [visited, setVisited] = useState([shell.route])
  // Setting state while drawing makes React draw again before it shows anything, so a new tab
  // appears at once; the `includes` check ends the loop.
  if (!visited.includes(shell.route)) setVisited([...visited, shell.route])
  return (
    <div className={css.stack}>
      {visited.map(route => {
        // A tab can be in front and still lack focus, when another card covers the shell.
        const front = route === shell.route
        return (
          <TabView key={route} shell={shell} route={route} front={front} focused={front && shellFocused} />
        )
      })}
    </div>
  )
}
