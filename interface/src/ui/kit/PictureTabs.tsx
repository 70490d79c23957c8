/*
 * Shows a row of picture tabs and reports the pressed key; the caller holds the choice and passes
 * it back as chosen. One effect turns vertical wheel movement into sideways scrolling, another
 * brings the chosen tab into sight on mount and whenever the choice changes.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import css from './PictureTabs.module.css'
import { Pressable } from './Pressable'
import { TabStop } from './TabStop'

type Props<Key extends string> = {
  tabs: readonly { key: Key; label: string; face: ReactNode }[]
  chosen: Key
  onChoose: (key: Key) => void
}

/** Square tabs in a row, which a mouse wheel moves sideways. */
export function PictureTabs<Key extends string>({ tabs, chosen, onChoose }: Props<Key>) {
  const row = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const area = row.current!
    const turn = (event: WheelEvent) => {
      const { deltaX, deltaY, ctrlKey } = event
      // Ctrl with the wheel is left to the browser for zooming, and so is a movement that is
      // already mostly sideways.
      if (ctrlKey || Math.abs(deltaX) >= Math.abs(deltaY)) return
      event.preventDefault()
      // In right-to-left layouts scrollLeft starts at 0 and goes negative, so a deltaY of 100 has
      // to subtract 100 to move onwards.
      area.scrollLeft += getComputedStyle(area).direction === 'rtl' ? -deltaY : deltaY
    }
    // React's own listener can't keep the page from scrolling.
    area.addEventListener('wheel', turn, { passive: false })
    return () => area.removeEventListener('wheel', turn)
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab stands elsewhere
  useLayoutEffect(() => {
    // Found by the attribute that the render has just set, so this has to run after the commit. A
    // chosen key that no tab has finds nothing and scrolls nothing.
    const tab = row.current!.querySelector('[aria-selected="true"]')
    tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [chosen])
  return (
    <TabStop ref={row} className={css.row} role="tablist">
      {tabs.map(({ key, label, face }) => (
        <Pressable
          key={key}
          className={css.tab}
          accessibilityRole="tab"
          accessibilityLabel={label}
          aria-selected={key === chosen}
          onPress={() => onChoose(key)}
        >
          {face}
        </Pressable>
      ))}
    </TabStop>
  )
}
