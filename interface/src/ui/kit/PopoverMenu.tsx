/*
 * Shows a small menu of commands next to an element or point. The hook usePopoverMenu holds what
 * the menu is about, its place and the measured rectangle, and returns an element that the view
 * must render for open to show anything. PopoverMenu puts a card into a modal while there is an
 * anchor; the card works out its position from the anchor, the window and the number of items, and
 * asks for a new measurement when the window size changes.
 */
import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { titleBarInset } from '@/lib/desktop/desktop'
import { useSafeBottom, useWindowSize } from '@/lib/layout'
import { Glass } from '@/ui/backdrop/Glass'
import { AppModal } from './AppModal'
import { Icon } from './Icon'
import { measureNode, type Rect } from './measure'
import styles from './PopoverMenu.module.css'
import { Pressable } from './Pressable'
import type { PopoverItem } from './popover-item'
import { menuGroups, placePopover, popoverHeight, popoverListMax } from './popover-place'
import { SheetBackdrop, useSheetPick } from './sheet'
import { focusFirst, TabStop } from './TabStop'
import { Txt } from './Txt'

type Props = {
  /** Open while it is there. */
  anchor: Rect | null
  items: readonly PopoverItem[]
  onClose: () => void
  /** The window has another size: what it belongs to stands elsewhere. */
  onMoved: () => void
  label: string
}

/** A few commands beside the button or point that they belong to. */
export function PopoverMenu({ anchor, onClose, ...menu }: Props) {
  // The two belong together: pick receives the action of the chosen row, and runPending is handed
  // to the modal's onDismiss.
  const { pick, runPending } = useSheetPick(onClose)
  return (
    <AppModal
      visible={anchor !== null}
      transparent
      animationType="pop"
      accessibilityLabel={menu.label}
      onRequestClose={onClose}
      onDismiss={runPending}
    >
      <SheetBackdrop light onPress={onClose} />
      {anchor && <Card {...menu} anchor={anchor} pick={pick} />}
    </AppModal>
  )
}

/**
 * The anchor is never null here, as the card is rendered only while there is one.
 */
type CardProps = Omit<Props, 'anchor' | 'onClose'> & { anchor: Rect; pick: (action: () => void) => void }

function Card({ anchor, items, onMoved, label, pick }: CardProps) {
  const frame = useWindowSize()
  // Taken out as numbers so that the effect below compares sizes, not objects. It also runs when
  // the card mounts; the new anchor that onMoved then sets redraws the card but leaves both
  // numbers alone, so it doesn't loop.
  const { width, height } = frame
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each size
  useLayoutEffect(onMoved, [width, height])
  const insets = { top: titleBarInset(), right: 0, bottom: useSafeBottom(), left: 0 }
  const rows = useRef<HTMLDivElement>(null)
  const { main, danger } = menuGroups(items)
  // Worked out from the number of rows in each group, not measured, so the card has its place at
  // the first drawing.
  const content = popoverHeight(main.length, danger.length)
  // What remains in place goes straight into the card's style; origin is where its animation grows
  // from, and maxHeight limits only the main group, so the danger rows stay outside the part with
  // the limit.
  const { origin, maxHeight, ...place } = placePopover({ anchor, frame, insets, content })
  // Runs once per card, so a redraw with other items or another anchor doesn't take the focus away
  // from the row somebody has reached.
  useLayoutEffect(() => focusFirst(rows.current), [])
  const group = (all: readonly PopoverItem[]) =>
    all.map(item => <Row key={item.key} item={item} onPress={() => pick(item.onPress)} />)
  return (
    <Glass strong radius={22} className={styles.card} style={{ ...place, transformOrigin: origin }}>
      <TabStop takesFocus ref={rows} role="menu" aria-label={label} className={styles.rows}>
        <div
          className={styles.main}
          style={{ maxHeight: popoverListMax(maxHeight, main.length, danger.length) }}
        >
          {group(main)}
        </div>
        {main.length > 0 && danger.length > 0 && <div className={styles.gap} />}
        {group(danger)}
      </TabStop>
    </Glass>
  )
}

/**
 * A checked of undefined means an ordinary command; false still makes it a checkbox item, without
 * a mark. The checkmark takes the place of the detail on screen, but the detail stays in the
 * spoken label.
 */
function Row({ item, onPress }: { item: PopoverItem; onPress: () => void }) {
  const { icon, label, detail, checked, danger } = item
  return (
    <Pressable
      className={`${styles.row} ${danger ? styles.danger : ''}`}
      accessibilityRole={checked === undefined ? 'menuitem' : 'menuitemcheckbox'}
      accessibilityLabel={detail ? `${label}, ${detail}` : label}
      aria-checked={checked}
      onPress={onPress}
    >
      <Icon name={icon} size={22} />
      <Txt className={styles.label} numberOfLines={2}>
        {label}
      </Txt>
      {checked ? (
        <Icon name="checkmark" size={20} color="var(--brand)" />
      ) : (
        detail && (
          <Txt className={styles.detail} variant="callout" tone="muted" numberOfLines={1}>
            {detail}
          </Txt>
        )
      )}
    </Pressable>
  )
}

/** Where the menu stands: beside an element, or at a point or rectangle of the window. */
export type PopoverPlace = HTMLElement | (Pick<Rect, 'x' | 'y'> & Partial<Rect>) | null

/** Where a header has its menu button. */
const atHeader = (): Rect => ({ x: window.innerWidth - 52, y: titleBarInset() + 8, width: 44, height: 44 })

/**
 * Turns any place into a rectangle of the window. A point such as { x: 100, y: 200 } becomes one
 * of width and height 0.
 */
function rectOf(place: PopoverPlace): Rect {
  // No place, or an element that gives no measurement, falls back to the header corner: in a
  // window 1000 wide that is x = 948, ending 8 short of the right edge.
  if (place instanceof HTMLElement || !place) return measureNode(place) ?? atHeader()
  const { x, y, width = 0, height = 0 } = place
  // NaN or infinite coordinates would spoil all the placing that follows, so they fall back to the
  // header as well.
  return Number.isFinite(x) && Number.isFinite(y) ? { x, y, width, height } : atHeader()
}

/**
 * A menu for a view that offers one: it draws `element` once. What it offers may change while it is open, so `rowsOf` is
 * asked at each drawing.
 */
export function usePopoverMenu<About = void>(
  label: string,
  rowsOf: (about: About) => readonly PopoverItem[],
) {
  // The place is kept beside the anchor measured from it, because the anchor goes out of date when
  // the window changes and has to be measured again.
  type Shown = { about: About; place: PopoverPlace; anchor: Rect }
  const [shown, show] = useState<Shown | null>(null)
  const items = shown ? rowsOf(shown.about) : []
  // Closes the menu during the render once nothing is left to offer, so an empty card is never
  // shown; opening it with no items ends here too. The check on shown keeps this from repeating,
  // since the next pass finds null.
  if (shown && !items.length) show(null)
  const close = useCallback(() => show(null), [])
  // Measures an element anew, while a point keeps its coordinates. A menu closed in the meantime
  // stays null, so a late call can't open it again.
  const follow = useCallback(() => show(now => now && { ...now, anchor: rectOf(now.place) }), [])
  return {
    // Opening while another menu is shown replaces what it is about and where it stands in one
    // step, without closing first.
    open: (place: PopoverPlace, about: About) => show({ about, place, anchor: rectOf(place) }),
    close,
    isOpen: shown !== null,
    element: (
      <PopoverMenu
        anchor={shown?.anchor ?? null}
        items={items}
        label={label}
        onMoved={follow}
        onClose={close}
      />
    ),
  }
}
