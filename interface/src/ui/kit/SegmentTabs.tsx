/*
 * Draws a controlled tab list: `chosen` alone decides which tab is marked, and a press reports its
 * key, even that of the chosen one. Arrow keys move the focus through TabStop without choosing.
 */
import { Pressable } from './Pressable'
import css from './SegmentTabs.module.css'
import { TabStop } from './TabStop'

type Props<Key extends string> = {
  tabs: readonly { key: Key; label: string }[]
  chosen: Key
  onChoose: (key: Key) => void
}

/** A few tabs side by side in one bar, the chosen one raised. */
export const SegmentTabs = <Key extends string>({ tabs, chosen, onChoose }: Props<Key>) => (
  <TabStop role="tablist" className={css.row}>
    {tabs.map(({ key, label }) => (
      <Pressable
        key={key}
        className={css.tab}
        accessibilityRole="tab"
        aria-selected={key === chosen}
        onPress={() => onChoose(key)}
      >
        {label}
      </Pressable>
    ))}
  </TabStop>
)
