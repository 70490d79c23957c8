import { useMemo } from 'react'
import { appActive } from '@/lib/app-active'
import type { MessengerApi } from '@/lib/messenger/api'
import type { StoryAuthor } from '@/lib/messenger/areas/stories'
import { boundedWait, createAlarms, every, passedSince } from '@/lib/timers'
import { useContactNames, withStoryNames } from './contact-names'
import { createFollowed, useFollowed } from './followed'

const EVERY_MS = 300_000
const ABSENCE_MS = 60_000
/** With the moment in which changes settle it makes six seconds. */
const AFTER_RETURN_MS = 5600

function listen(_api: MessengerApi, _key: string, changed: () => void) {
  const alarms = createAlarms()
  let leftAt: number | null = null
  const onActive = () => {
    if (!appActive.get()) leftAt = Date.now()
    else if (leftAt !== null && passedSince(leftAt) >= ABSENCE_MS)
      alarms.set('return', AFTER_RETURN_MS, changed)
  }
  return [every(EVERY_MS, changed), appActive.subscribe(onActive), alarms.stopAll]
}

let seeing: Promise<unknown> = Promise.resolve()

const followed = createFollowed<readonly StoryAuthor[]>({
  async ask(api) {
    // Or what was seen a moment ago, or while this was asked, would still count as new.
    for (;;) {
      const before = seeing
      await boundedWait(before)
      const authors = await api.listStories()
      if (seeing === before) return authors
    }
  },
  listen,
  rests: true,
})

const none: readonly StoryAuthor[] = []

/** Who has stories now. */
export function useStories() {
  const names = useContactNames()
  const { value, loading, reload } = useFollowed(followed)
  const authors = value ?? none
  return { authors: useMemo(() => withStoryNames(authors, names), [authors, names]), loading, reload }
}

export const reloadStories = (api: MessengerApi) => followed('').reload(api)

/** The list is read anew only after this was answered. */
export function seeStory(api: MessengerApi, storyId: string) {
  const told = api.seeStory(storyId).catch(() => {})
  seeing = seeing.then(() => told)
}
