/*
 * Switches the tabs of the feed on and off, one row for each option, and offers a way back to the
 * defaults. The stored tabs are the only state: each switch builds a new list from them, and the
 * row for the reset shows only while they differ from the defaults of the interface language.
 */
import { useI18n } from '@/i18n/i18n'
import {
  defaultFeedTabs,
  FEED_OPTIONS,
  type FeedOption,
  resetFeedTabs,
  setFeedTabs,
  useFeedTabs,
} from '@/lib/feed/tabs'
import { haptics } from '@/lib/haptics'
import { channelLanguageNames } from '@/lib/media-kinds/channel-languages'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { Screen } from '@/ui/kit/Screen'
import { ComingRows } from './ComingRows'

/** The languages that have a tab in the feed. */
export function FeedTabsScreen() {
  const { text, uiLanguage } = useI18n()
  const { browse } = text
  const tabs = useFeedTabs(uiLanguage)
  // "all" is no language, so its name is added to those of the languages.
  const names: Record<FeedOption, string> = { ...channelLanguageNames, all: browse.allLanguages }
  function flip(option: FeedOption, on: boolean) {
    haptics.select()
    // A tab switched on goes to the end. From A, B, switching A off and on again hands over B, A.
    setFeedTabs(on ? [...tabs, option] : tabs.filter(tab => tab !== option))
  }
  // The subscriptions switch is fixed: on, disabled and without effect. The reset row compares
  // both lists as joined text, so a different order counts as a change too.
  return (
    <Screen title={browse.customize} narrow>
      <ComingRows>
        <ListGroup inset={ROW_PAD} header={browse.tabsTitle} footer={browse.tabsFooter}>
          <ListRow title={browse.subscriptions} disabled toggle={{ value: true, onChange: () => {} }} />
          {FEED_OPTIONS.map(option => (
            <ListRow
              key={option}
              title={names[option]}
              toggle={{ value: tabs.includes(option), onChange: on => flip(option, on) }}
            />
          ))}
        </ListGroup>
        {String(tabs) !== String(defaultFeedTabs(uiLanguage)) && (
          <ListGroup>
            <ListRow
              title={browse.tabsReset}
              chevron={false}
              onPress={() => {
                haptics.tap()
                resetFeedTabs()
              }}
            />
          </ListGroup>
        )}
      </ComingRows>
    </Screen>
  )
}
