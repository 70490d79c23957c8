/*
 * Connects the stack in the bar and the drawer under it to shared stores. Both read `useShared`: a
 * press on the stack flips `drawerOpen`, and the drawer follows. Adding goes out as a desk signal,
 * and `publishing` comes back as `busy`.
 */
import { useEffect } from 'react'
import { sendDeskSignal, useDeskQuery } from '@/lib/desk-bus'
import { useWideNav } from '@/lib/layout'
import { useStore } from '@/lib/store'
import { useAuth } from '@/providers/auth/auth'
import { useStories } from '@/providers/messenger/stories'
import { router } from '@/router/router'
import { warmRoute } from '@/router/screens'
import { StoriesDrawer } from './StoriesDrawer'
import { StoriesRow } from './StoriesRow'
import { StoriesStack } from './StoriesStack'
import { drawerOpen, publishing } from './shared'

function useShared() {
  const { authors } = useStories()
  const busy = useStore(publishing)
  const wanted = useStore(drawerOpen)
  // There the bar across the top has a way to add the first one.
  const shown = !useWideNav() || authors.length > 0
  // `open` needs both, so the drawer closes when the stack is not to be shown, while the wish in
  // `drawerOpen` stays for later.
  return { me: useAuth().profile ?? undefined, authors, busy, open: wanted && shown, shown }
}

export function StackInBar() {
  const { shown, ...shared } = useShared()
  const searching = useDeskQuery().trim() !== ''
  return shown && !searching && <StoriesStack {...shared} onPress={() => drawerOpen.set(!drawerOpen.get())} />
}

export function DrawerUnderBar() {
  const { authors, me, busy, open } = useShared()
  useEffect(() => {
    // An open drawer makes a story likely next, so route and screen load ahead. It is just a head
    // start, so a failed import is ignored.
    if (!open) return
    void warmRoute('story/[author]')
    import('./StoryScreen').catch(() => {})
  }, [open])
  return (
    <StoriesDrawer open={open}>
      <StoriesRow
        authors={authors}
        me={me}
        busy={busy}
        onOpen={({ authorId }) => router.push({ pathname: '/story/[author]', params: { author: authorId } })}
        onAdd={() => sendDeskSignal('story')}
      />
    </StoriesDrawer>
  )
}
