/*
 * Renders the chosen tabs as buttons for whichever bar holds them; the bar passes its icon size
 * and class names. The address decides which tab is active, and a press goes to the router, so no
 * selection is kept here.
 */
import { type ComponentType, memo } from 'react'
import { useStartI18n } from '@/i18n/start'
import { haptics } from '@/lib/haptics'
import { type TabName, useTabs } from '@/lib/tabs'
import { useUnreadTotal } from '@/providers/messenger/chat-list/chat-list'
import { router, usePlace } from '@/router/router'
import type { MovingIconProps } from '@/ui/brand/moving-icon'
import { CompassIcon, MessageSquareIcon, PhoneIcon, SettingsIcon, UserIcon } from '@/ui/brand/moving-icons'
import { Badge, badgeText } from '@/ui/kit/Badge'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'

/**
 * A tab without an entry gets the plain `apps` icon in `TabIcon`, filled while active.
 */
const icons: Partial<Record<TabName, ComponentType<MovingIconProps>>> = {
  chats: MessageSquareIcon,
  calls: PhoneIcon,
  people: UserIcon,
  settings: SettingsIcon,
  browse: CompassIcon,
}

type TabIconProps = { tab: TabName; active: boolean; size: number }

/**
 * All three props are primitives, so a new unread count redraws the tabs but leaves unchanged
 * icons alone.
 */
const TabIcon = memo(function TabIcon({ tab, active, size }: TabIconProps) {
  const Moving = icons[tab]
  return Moving ? (
    <Moving size={size} looping={active} />
  ) : (
    <Icon name={active ? 'apps' : 'apps-outline'} size={size} />
  )
})

type Props = {
  iconSize: number
  /** The bar's own classes for `tab`, `icon`, `title` and `unread`. */
  look: CSSModuleClasses
}

/** The tabs that the person chose, in the look of the bar they stand in. */
export function Tabs({ iconSize, look }: Props) {
  const { text } = useStartI18n()
  const unread = useUnreadTotal()
  const tabs = useTabs()
  const active = useActiveTab()
  // Only the chats tab carries the unread count, in its badge and its spoken label. With nothing
  // unread, or on another tab, the label's second part is false and gets filtered out, leaving the
  // title alone.
  return tabs.map(tab => (
    <Pressable
      key={tab}
      className={look.tab}
      accessibilityRole="tab"
      title={text.tabs[tab]}
      accessibilityLabel={[text.tabs[tab], tab === 'chats' && unread > 0 && badgeText(unread)]
        .filter(Boolean)
        .join(' ')}
      aria-selected={tab === active}
      onPress={() => {
        haptics.select()
        router.pressTab(`(tabs)/${tab}`)
      }}
    >
      <span className={look.icon}>
        <TabIcon tab={tab} active={tab === active} size={iconSize} />
      </span>
      <span className={look.title}>{text.tabs[tab]}</span>{' '}
      {tab === 'chats' && <Badge count={unread} className={look.unread} />}
    </Pressable>
  ))
}

/** An address may open a tab that the person has hidden; the first one then counts as active. */
export function useActiveTab(): TabName {
  const { route } = usePlace()
  const tabs = useTabs()
  // With chats and settings chosen, `(tabs)/calls` gives chats, and so does a route outside the
  // tabs. The assertion relies on at least one tab being chosen.
  return tabs.find(tab => route === `(tabs)/${tab}`) ?? tabs[0]!
}
