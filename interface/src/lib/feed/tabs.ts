import { useMemo } from 'react'
import { CHANNEL_LANGUAGES, type ChannelLanguage } from '@/lib/media-kinds/channel-languages'
import { onStoredElsewhere, storage } from '@/lib/storage/storage'
import { createStore, useStore } from '@/lib/store'

/** A tab of the feed: the posts of one language, or of every language. */
export type FeedOption = ChannelLanguage | 'all'

export const FEED_OPTIONS: readonly FeedOption[] = [...CHANNEL_LANGUAGES, 'all']
export const DEFAULT_FEED_TABS: readonly FeedOption[] = ['ru', 'kk', 'en', 'all']

const KEY = 'velmo.feed-tabs'
const WORLD: readonly FeedOption[] = ['ar', 'de', 'fr', 'pt', 'tr', 'fa']

/** For whoever reads the interface in one of these languages, its posts come first. */
export const worldFeedOf = (language: string): FeedOption | null =>
  WORLD.find(option => option === language) ?? null

export function defaultFeedTabs(language: string): FeedOption[] {
  const own = worldFeedOf(language)
  return own ? [own, 'en', 'all'] : [...DEFAULT_FEED_TABS]
}

export const isFeedLanguage = (value: unknown): value is FeedOption =>
  (FEED_OPTIONS as readonly unknown[]).includes(value)

const inOrder = (wanted: unknown[]) => FEED_OPTIONS.filter(option => wanted.includes(option))

function stored(): readonly FeedOption[] | null {
  const tabs = storage.getJson<unknown>(KEY, null)
  return Array.isArray(tabs) ? inOrder(tabs) : null
}

/** Null: nobody has chosen yet. No tabs at all is a choice too. */
const choice = createStore(stored())
onStoredElsewhere(KEY, () => choice.set(stored()))

export const getFeedTabs = (language: string) => choice.get() ?? defaultFeedTabs(language)

export function setFeedTabs(wanted: unknown) {
  const tabs = Array.isArray(wanted) ? inOrder(wanted) : []
  storage.setJson(KEY, tabs)
  choice.set(tabs)
}

export function resetFeedTabs() {
  storage.remove(KEY)
  choice.set(null)
}

/** The tabs beside "Following", by the language of the interface where nobody has chosen any. */
export function useFeedTabs(language: string): readonly FeedOption[] {
  const chosen = useStore(choice)
  return useMemo(() => chosen ?? defaultFeedTabs(language), [chosen, language])
}
