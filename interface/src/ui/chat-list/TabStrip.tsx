/*
 * Draws the tabs and keeps one shared underline and the scroll position in step with the chosen
 * tab. When the choice or the keys change, `place` measures the selected tab in the page, moves
 * the line under it and scrolls it into view. A ResizeObserver calls `place` again when the strip
 * or a tab changes size, as a new count can do while choice and keys stay the same.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { Badge } from '@/ui/kit/Badge'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { TAB_PAD, TABS_INSET, UNDERLINE_OUT } from './metrics'
import css from './tabs.module.css'

export type StripTab<Key extends string> = {
  key: Key
  label: string
  count: number
  /** What can be done with the tab itself. */
  onHold?: () => void
}

type Props<Key extends string> = {
  tabs: readonly StripTab<Key>[]
  chosen: Key
  onChoose: (key: Key) => void
  add?: { label: string; onPress: () => void }
}

/** Tabs in a row that scrolls when they are many, the chosen one underlined and in view. */
export function TabStrip<Key extends string>({ tabs, chosen, onChoose, add }: Props<Key>) {
  const scroller = useRef<HTMLDivElement>(null)
  const underline = useRef<HTMLSpanElement>(null)

  const place = useEffectEvent(() => {
    const [area, line] = [scroller.current!, underline.current!]
    const tab = area.querySelector<HTMLElement>('[aria-selected="true"]')
    // Nothing moves while no tab is selected or the strip isn't laid out and measures 0; the
    // observer calls again once there is a size.
    if (!tab?.offsetWidth) return
    const { offsetLeft: left, offsetWidth: width } = tab
    // With 11 and 2 this is 9: a tab at 100, 80 wide, gets a line from 109 to 171, which is 2
    // beyond its label on both sides.
    const inset = TAB_PAD - UNDERLINE_OUT
    line.style.translate = `${left + inset}px`
    line.style.width = `${Math.max(0, width - 2 * inset)}px`
    // Read between the two changes, or the first one would be animated with them.
    const first = !line.hasAttribute('data-placed') && line.offsetWidth >= 0
    line.toggleAttribute('data-placed', true)

    const start = left - TABS_INSET
    const end = left + width + TABS_INSET - area.clientWidth
    // Scrolls no further than needed: back to `start` if the tab is cut off at the left, on to
    // `end` if at the right, and not at all in between.
    const to = area.scrollLeft > start ? start : area.scrollLeft < end ? end : null
    if (to !== null) area.scrollTo({ left: to, behavior: first ? 'instant' : 'smooth' })
  })

  // One string, so a new array with the same keys in the same order doesn't set up the observer
  // anew.
  const keys = tabs.map(({ key }) => key).join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: they change what `place` reads from the page
  useLayoutEffect(() => place(), [chosen, keys])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each tab is watched from when it is there
  useEffect(() => {
    const watch = new ResizeObserver(() => place())
    watch.observe(scroller.current!)
    for (const tab of scroller.current!.querySelectorAll('[role="tab"]')) watch.observe(tab)
    return () => watch.disconnect()
  }, [keys])

  return (
    <div className={css.strip}>
      <TabStop ref={scroller} className={css.scroller} style={{ paddingInline: TABS_INSET }} role="tablist">
        {tabs.map(({ key, label, count, onHold }) => (
          <Pressable
            key={key}
            className={css.tab}
            style={{ paddingInline: TAB_PAD }}
            accessibilityRole="tab"
            aria-selected={key === chosen}
            onPress={() => onChoose(key)}
            onLongPress={onHold}
            onMenu={onHold}
            delayLongPress={350}
          >
            {label}
            <Badge count={count} className={css.count} />
          </Pressable>
        ))}
        <span ref={underline} className={css.underline} />
      </TabStop>
      {add && (
        <Pressable className={css.add} accessibilityLabel={add.label} onPress={() => add.onPress()}>
          <Icon name="add" size={22} />
        </Pressable>
      )}
    </div>
  )
}
