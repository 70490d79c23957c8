/*
 * Draws the top of a feed screen: a heading with room for controls at its end, and a strip of
 * tabs. Neither part holds state; the chosen tab comes from the caller, and a press goes back
 * through `onChoose`.
 */
import type { ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { channelLanguageNames } from '@/lib/media-kinds/channel-languages'
import { router } from '@/router/router'
import { TabStrip } from '@/ui/chat-list/TabStrip'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './FeedTab.module.css'
import type { FeedTab } from './feeds'

type TopProps = { title: string; onTitle?: () => void; children?: ReactNode }

/** The name of the screen; `children` stand at the end. */
export function BrowseTop({ title, onTitle, children }: TopProps) {
  // Built once and wrapped in a button only with `onTitle`, so without it there is nothing to
  // press.
  const name = (
    <Txt variant="headline" role="heading" aria-level={1} numberOfLines={1}>
      {title}
    </Txt>
  )
  return (
    <header className={css.top}>
      <span />
      {onTitle ? <Pressable onPress={onTitle}>{name}</Pressable> : name}
      <span className={css.end}>{children}</span>
    </header>
  )
}

type TabsProps = { tabs: readonly FeedTab[]; chosen: FeedTab; onChoose: (tab: FeedTab) => void }

/** The feeds one can choose from, and the way to change which these are. */
export function LanguageTabs({ tabs, chosen, onChoose }: TabsProps) {
  const { browse } = useI18n().text
  // The two feeds that are no language come after the spread, so their labels win over equal keys.
  const labels = { ...channelLanguageNames, following: browse.subscriptions, all: browse.allLanguages }
  return (
    <TabStrip
      tabs={tabs.map(key => ({ key, label: labels[key], count: 0 }))}
      chosen={chosen}
      onChoose={onChoose}
      add={{ label: browse.customize, onPress: () => router.push('/feed-tabs') }}
    />
  )
}
