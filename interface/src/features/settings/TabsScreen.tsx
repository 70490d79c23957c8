/*
 * Edits which tabs are in the bar and in what order, with a preview above. The tabs store is the
 * one source: the screen, the preview and the controls each read it through useTabs, and every
 * edit hands it a whole new list. Tabs missing from that list are offered in a second group, so
 * adding and removing move a tab between the two. The helpers build new arrays and leave the given
 * one as it was.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import {
  AVAILABLE_TABS,
  DEFAULT_TABS,
  LOCKED_TABS,
  resetTabs,
  setTabs,
  TAB_LIMIT,
  type TabName,
  useTabs,
} from '@/lib/tabs'
import { PLANET } from '@/theme/tokens'
import { Glass } from '@/ui/backdrop/Glass'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { Screen } from '@/ui/kit/Screen'
import { ComingRows } from './ComingRows'
import css from './TabsScreen.module.css'

/**
 * The preview draws chats with the filled icon as if it were the open tab, and the others with the
 * outline. The rows use the filled icon with the tint.
 */
const faces: Record<TabName, { icon: IconName; outline: IconName; tint: string }> = {
  people: { icon: 'person-circle', outline: 'person-circle-outline', tint: TILE_COLOR.orange },
  calls: { icon: 'call', outline: 'call-outline', tint: TILE_COLOR.green },
  chats: { icon: 'chatbubbles', outline: 'chatbubbles-outline', tint: TILE_COLOR.blue },
  browse: { icon: 'compass', outline: 'compass-outline', tint: TILE_COLOR.purple },
  space: { icon: 'apps', outline: 'apps-outline', tint: TILE_COLOR.teal },
  settings: { icon: 'settings', outline: 'settings-outline', tint: TILE_COLOR.gray },
}

/** Before the settings where these stand last, as they do for most people. */
function added(tabs: readonly TabName[], tab: TabName): TabName[] {
  // With chats and settings shown, this is 1, and a new tab lands between them. If settings stands
  // anywhere but last, or isn't there, the tab goes to the very end.
  const at = tabs.at(-1) === 'settings' ? tabs.length - 1 : tabs.length
  return tabs.toSpliced(at, 0, tab)
}

/**
 * Expects from + step to be a place within the list. Moving the first tab by -1 would give splice
 * a negative index, which counts from the end; the disabled arrows in Controls keep that from
 * happening.
 */
function moved(tabs: readonly TabName[], from: number, step: -1 | 1): TabName[] {
  const next = [...tabs]
  // The inner splice runs first, as an argument, so the tab is already out when the outer one puts
  // it back. Moving C up in A, B, C leaves A, B and inserts at 1, which gives A, C, B.
  next.splice(from + step, 0, ...next.splice(from, 1))
  return next
}

/** Which tabs there are, and in what order. */
export function TabsScreen() {
  const { text, fill } = useI18n()
  const { tabsEdit } = text
  const tabs = useTabs()
  // Follows the order of AVAILABLE_TABS, so a removed tab returns to its usual place in this
  // group, not to the end.
  const hidden = AVAILABLE_TABS.filter(tab => !tabs.includes(tab))
  // Reaching the limit disables the rows for adding; added itself doesn't check it.
  const full = tabs.length >= TAB_LIMIT
  // Being full comes first, since it explains why the rows are disabled. Otherwise there is a
  // footer only while 'space' is among the hidden tabs.
  const addFooter = full
    ? fill(tabsEdit.fullFooter, { n: TAB_LIMIT })
    : hidden.includes('space') && tabsEdit.moreFooter
  return (
    <Screen title={tabsEdit.title} narrow>
      <Preview />
      <ComingRows>
        <ListGroup header={tabsEdit.shown} footer={tabsEdit.shownFooter}>
          {tabs.map((tab, at) => (
            <ListRow
              key={tab}
              icon={faces[tab].icon}
              tint={faces[tab].tint}
              title={text.tabs[tab]}
              accessory={<Controls tab={tab} at={at} />}
            />
          ))}
        </ListGroup>
        {hidden.length > 0 && (
          <ListGroup header={tabsEdit.more} footer={addFooter}>
            {hidden.map(tab => (
              <ListRow
                key={tab}
                icon={faces[tab].icon}
                tint={faces[tab].tint}
                title={text.tabs[tab]}
                accessibilityLabel={fill(tabsEdit.add, { tab: text.tabs[tab] })}
                disabled={full}
                accessory={<Icon name="add-circle" size={24} color="var(--positive)" />}
                onPress={() => {
                  haptics.select()
                  // The new list makes this row leave the group and appear among the shown tabs on
                  // the next render.
                  setTabs(added(tabs, tab))
                }}
              />
            ))}
          </ListGroup>
        )}
        {String(tabs) !== String(DEFAULT_TABS) && (
          <ListGroup>
            <ListRow
              title={tabsEdit.reset}
              chevron={false}
              onPress={() => {
                // Offered only while the tabs differ from the default when joined as strings, so a
                // mere change of order is enough to bring it up.
                haptics.tap()
                resetTabs()
              }}
            />
          </ListGroup>
        )}
      </ComingRows>
    </Screen>
  )
}

function Preview() {
  const { text, fill } = useI18n()
  const tabs = useTabs()
  // The bar is exposed as a single image, so its label has to name the tabs in order for a screen
  // reader.
  const names = tabs.map(tab => text.tabs[tab])
  return (
    <Glass
      role="img"
      aria-label={fill(text.tabsEdit.previewLabel, { tabs: names.join(', ') })}
      radius={32}
      contentClassName={css.bar}
    >
      {tabs.map(tab => (
        <span key={tab} className={css.tab}>
          {tab === 'chats' ? (
            <Icon name={faces[tab].icon} size={22} color={PLANET} />
          ) : (
            <Icon name={faces[tab].outline} size={22} />
          )}
          <span className={css.name}>{text.tabs[tab]}</span>
        </span>
      ))}
    </Glass>
  )
}

/**
 * The given position must be the tab's index in the current list, because both the disabled arrows
 * and the move rely on it. With three tabs, the up arrow is off at 0 and the down arrow at 2.
 */
function Controls({ tab, at }: { tab: TabName; at: number }) {
  const { text, fill } = useI18n()
  const { tabsEdit } = text
  const tabs = useTabs()
  const name = { tab: text.tabs[tab] }
  const move = (step: -1 | 1) => {
    haptics.select()
    setTabs(moved(tabs, at, step))
  }
  return (
    <>
      <Pressable
        className={css.control}
        accessibilityLabel={fill(tabsEdit.moveUp, name)}
        disabled={at === 0}
        onPress={() => move(-1)}
      >
        <Icon name="arrow-up" size={20} />
      </Pressable>
      <Pressable
        className={css.control}
        accessibilityLabel={fill(tabsEdit.moveDown, name)}
        disabled={at === tabs.length - 1}
        onPress={() => move(1)}
      >
        <Icon name="arrow-down" size={20} />
      </Pressable>
      {LOCKED_TABS.has(tab) ? (
        <span className={css.lock}>
          <Icon name="lock-closed" size={16} accessibilityLabel={fill(tabsEdit.locked, name)} />
        </span>
      ) : (
        <Pressable
          className={`${css.control} ${css.remove}`}
          accessibilityLabel={fill(tabsEdit.remove, name)}
          onPress={() => {
            haptics.tap()
            // Removes by name, not by position. Tabs in LOCKED_TABS show a lock in place of this
            // button, and that is what keeps them in the bar: the filter would take out any tab.
            setTabs(tabs.filter(each => each !== tab))
          }}
        >
          <Icon name="remove-circle" size={22} />
        </Pressable>
      )}
    </>
  )
}
