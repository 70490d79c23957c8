import { type ComponentType, useEffect, useState } from 'react'
import { onDeskSignal } from '@/lib/desk-bus'
import type { MessengerApi } from '@/lib/messenger/api'
import { later } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import { lazyScreen, lazySheet, lazyView } from '@/ui/kit/lazy-view'

// A photo of the day, shown for 24 hours to the people one writes with.

const LIST_FIRST_MS = 3000

/** The chats come first. */
async function inChats() {
  const { afterFirstList } = await import('@/providers/messenger/prefetch')
  await new Promise<void>(go => void afterFirstList(go, LIST_FIRST_MS))
  return import('./in-chats')
}

/** The chats are painted by then. */
const WARM_MS = 200
let warm = false

/** Only a backend has stories. */
const online = (View: ComponentType) =>
  function Online() {
    const online = useMessenger().mode === 'online'
    const [due, set] = useState(warm)
    useEffect(() => {
      if (online && !due)
        return later(WARM_MS, () => {
          warm = true
          set(true)
        })
    }, [online, due])
    return online && due && <View />
  }

/** In the top bar of the chat list, and what it opens under the bar. */
export const StoriesStack = online(lazyView(async () => (await inChats()).StackInBar))
export const StoriesDrawer = online(lazyView(async () => (await inChats()).DrawerUnderBar))

export const reloadStories = async (api: MessengerApi) =>
  (await import('@/providers/messenger/stories')).reloadStories(api)

const StoryMaker = lazySheet<{ asked: number; onClose: () => void }>(
  async () => (await import('./StoryMaker')).StoryMaker,
  ({ onClose }) => onClose,
)

/** Draws nothing until somebody wants to add a story: the chats tab is told so from wherever that was. */
export function NewStory() {
  const [asked, ask] = useState(0)
  useEffect(
    () =>
      onDeskSignal(signal => {
        if (signal === 'story') ask(n => n + 1)
      }),
    [],
  )
  return asked > 0 && <StoryMaker asked={asked} onClose={() => ask(0)} />
}

/** The route `story/[author]`. */
export const StoryScreen = lazyScreen(async () => (await import('./StoryScreen')).StoryScreen)
