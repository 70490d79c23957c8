import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isFeedLanguage, useFeedTabs, worldFeedOf } from '@/lib/feed/tabs'
import { haptics } from '@/lib/haptics'
import { createSetting } from '@/lib/storage/setting'
import { useStore } from '@/lib/store'
import { type FeedTab, feedKey, feeds } from './feeds'

/** Null: nobody has chosen yet. */
const chosen = createSetting('velmo.feed-language', text => (isFeedLanguage(text) ? text : null))

const READERS = ['ru', 'kk', 'en']

/** Which feed is shown, in which language its posts are read, and the tabs to choose from. */
export function useTab() {
  const { language, uiLanguage } = useI18n()
  const options = useFeedTabs(uiLanguage)
  const wanted = useStore(chosen) ?? worldFeedOf(uiLanguage) ?? language
  const [following, setFollowing] = useState(false)
  const option = options.includes(wanted) ? wanted : options[0]
  const tab: FeedTab = following ? 'following' : (option ?? 'following')
  const keyOf = (tab: FeedTab) => feedKey(tab, READERS.includes(tab) ? tab : language)

  function choose(next: FeedTab) {
    if (next === tab) return
    haptics.select()
    // Not what it was when it was last left.
    feeds(keyOf(next)).forget()
    setFollowing(next === 'following')
    if (next !== 'following') chosen.set(next)
  }
  return { tab, key: keyOf(tab), tabs: ['following', ...options] as readonly FeedTab[], choose }
}
