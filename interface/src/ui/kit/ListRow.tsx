/*
 * Draws a list row that can be pressed, switched, ticked or just read. ListRow keeps the caller's
 * newest callbacks in a ref and gives the memoised Row stable functions that look them up, so new
 * callbacks alone cause no redraw. Row works out the role, the ARIA state and whether the
 * accessory needs a layer of its own, and RowInside draws the contents for either layout.
 */
import {
  isValidElement,
  type KeyboardEvent,
  memo,
  type ReactNode,
  useInsertionEffect,
  useRef,
  useState,
} from 'react'
import type { IconName } from './glyphs'
import { Icon } from './Icon'
import styles from './ListRow.module.css'
import { Pressable, type PressableProps } from './Pressable'
import { Spinner } from './Spinner'
import { Tile } from './Tile'
import { Txt } from './Txt'
import { useRowTextStyle } from './text-direction'

// A name and what stands below it begin at the same side, whatever language they are in.
const besidePicture = { textAlign: 'left' } as const

type Looks = {
  /** With `tint`: a coloured tile at the start. */
  icon?: IconName
  tint?: string
  /** Stands at the start in place of a tile. */
  left?: ReactNode
  title: string
  /** 0: no limit, as what one switches has anyway. */
  titleLines?: number
  badge?: ReactNode
  /** What the badge says to those who cannot see it. */
  badgeLabel?: string
  subtitle?: ReactNode
  subtitleLines?: number
  value?: string | number
  /** Shows a warning sign that means this. */
  alert?: string
  danger?: boolean
  loading?: boolean
  disabled?: boolean
  checked?: boolean
  checkStyle?: 'mark' | 'circle'
  accessory?: ReactNode
  /** Whether the accessory takes presses of its own; known by itself where it is a single control. */
  accessoryPressable?: boolean
  chevron?: boolean
  delayLongPress?: number
  accessibilityLabel?: string
  accessibilityRole?: PressableProps['accessibilityRole']
}

type Actions = {
  onPress?: () => void
  /** Also runs on a right click. */
  onLongPress?: () => void
}

/**
 * The toggle is an object that callers may build anew at each render, so it never reaches Row: its
 * value travels as `on`, and its onChange is reached through the ref.
 */
export type ListRowProps = Looks &
  Actions & { toggle?: { value: boolean; onChange: (value: boolean) => void } }

/** One row of a list. Screens may pass new functions each time: the row is drawn again only when it looks different. */
export function ListRow({ toggle, onPress, onLongPress, ...looks }: ListRowProps) {
  const latest = useRef({ toggle, onPress, onLongPress })
  // Without a dependency list this runs after each render of ListRow that is committed, and before
  // layout effects, so a handler called from one of those already finds the new callbacks. Row may
  // skip its own render; the ref is current all the same.
  useInsertionEffect(() => {
    latest.current = { toggle, onPress, onLongPress }
  })
  // The initialiser runs once, so these functions keep their identity for the life of the row.
  // Made anew at each render, they would defeat the memo on Row.
  const [actions] = useState(() => ({
    // Reads the value at the moment of the flip, not of the drawing: while the latest value is
    // false, this calls onChange(true).
    flip: () => latest.current.toggle?.onChange(!latest.current.toggle.value),
    press: () => latest.current.onPress?.(),
    longPress: () => latest.current.onLongPress?.(),
  }))
  return (
    <Row
      {...looks}
      on={toggle?.value}
      onFlip={toggle && actions.flip}
      onPress={onPress && actions.press}
      onLongPress={onLongPress && actions.longPress}
    />
  )
}

type RowProps = Looks & Actions & { on?: boolean; onFlip?: () => void }

const Row = memo(function Row(row: RowProps) {
  const { onPress, onFlip, onLongPress, accessory, on, checked, loading, disabled } = row
  // With both given, a press runs onPress and not the flip; the role is still switch, and the
  // space key still flips.
  const press = onPress ?? onFlip
  // A long press alone doesn't make a row a button: without onPress or a toggle the role is none,
  // unless the caller names one.
  const role = row.accessibilityRole ?? (onFlip ? 'switch' : press ? 'button' : 'none')
  // Two layers are needed only when the row itself takes presses too. An explicit
  // accessoryPressable, even false, overrules the guess made from the accessory's props.
  const layered = press && (row.accessoryPressable ?? isControl(accessory))
  // Shared by both layouts below, so a row acts the same with or without a layered accessory.
  // Loading blocks presses just as disabled does, but only disabled fades the row.
  const pressable: PressableProps = {
    onPress: press,
    onLongPress,
    onMenu: onLongPress,
    delayLongPress: row.delayLongPress,
    disabled: Boolean(press) && (loading || disabled),
    accessibilityRole: role,
    accessibilityLabel: row.accessibilityLabel,
    onKeyDown: onFlip && !loading && !disabled ? event => flipBySpace(event, onFlip) : undefined,
    ...stateOf(role, on ?? checked),
  }
  const box = `${styles.row} ${row.subtitle ? styles.tall : ''}`
  const faded = disabled ? styles.disabled : ''
  if (!layered)
    return (
      <Pressable {...pressable} className={`${box} ${press ? styles.pressable : ''} ${faded}`}>
        <RowInside {...row} />
      </Pressable>
    )
  // A control may not stand inside another one: the row's lies below, the accessory above it.
  return (
    <div className={`${styles.layers} ${faded}`}>
      <Pressable
        {...pressable}
        className={`${styles.under} ${styles.pressable}`}
        accessibilityLabel={row.accessibilityLabel ?? spoken(row)}
      />
      <div className={`${box} ${styles.over}`}>
        <RowInside {...row} />
      </div>
    </div>
  )
})

/**
 * Draws the contents from start to end: picture, texts, value, warning, spinner, accessory, tick,
 * switch, chevron. Title lines default to 0, meaning no limit, for a row with a toggle and to 1
 * for others.
 */
function RowInside(row: RowProps) {
  const {
    icon,
    tint,
    left,
    title,
    titleLines = row.onFlip ? 0 : 1,
    badge,
    subtitle,
    subtitleLines = 1,
    loading,
    accessory,
  } = row
  const textStyle = useRowTextStyle()
  const style = left ? besidePicture : textStyle
  // A tile needs both icon and tint; an icon without a tint draws nothing. While loading, the tile
  // is told so itself, and the separate spinner appears only in rows without a tile.
  const tiled = !left && icon && tint
  // Left unset, the chevron marks rows that only lead somewhere: onPress, but no toggle, tick or
  // accessory. A checked of false or an accessory of null counts as given and so hides it. Loading
  // hides even a chevron that was asked for.
  const chevron =
    row.chevron ?? (row.onPress && !row.onFlip && row.checked === undefined && accessory === undefined)
  const name = (
    <Txt className={row.danger ? styles.danger : styles.title} numberOfLines={titleLines} style={style}>
      {title}
    </Txt>
  )
  return (
    <>
      {left ?? (tiled && <Tile icon={icon} tint={tint} loading={loading} />)}
      <span className={styles.texts}>
        {badge ? (
          <span className={styles.named}>
            {name}
            {badge}
          </span>
        ) : (
          name
        )}
        {subtitle && (
          <Txt variant="callout" className={styles.muted} numberOfLines={subtitleLines} style={style}>
            {subtitle}
          </Txt>
        )}
      </span>
      {row.value !== undefined && (
        <Txt className={`${styles.muted} ${styles.value}`} numberOfLines={1}>
          {row.value}
        </Txt>
      )}
      {row.alert && (
        <span className={styles.danger}>
          <Icon name="alert-circle" size={20} accessibilityLabel={row.alert} />
        </span>
      )}
      {loading && !tiled && (
        <span className={styles.muted}>
          <Spinner size={18} />
        </span>
      )}
      {accessory && <span className={styles.accessory}>{accessory}</span>}
      {row.checked !== undefined && <Check on={row.checked} look={row.checkStyle ?? 'mark'} />}
      {row.onFlip && (
        <span
          className={`${styles.switch} ${row.on ? styles.on : ''}`}
          data-contrast={row.on ? 'on' : 'off'}
        />
      )}
      {chevron && !loading && (
        <span className={styles.faint}>
          <Icon name="chevron-forward" size={17} />
        </span>
      )}
    </>
  )
}

/**
 * The place is drawn even when off, so an unticked row still has the element that its look styles.
 */
const Check = ({ on, look }: { on: boolean; look: 'mark' | 'circle' }) => (
  <span className={`${styles[look]} ${on ? styles.on : ''}`}>
    {on && <Icon name="checkmark" size={look === 'mark' ? 20 : 15} />}
  </span>
)

/**
 * Looks only at the props of the accessory element itself. A button inside a wrapper, or one that
 * takes its handler under another name, isn't noticed, and the caller has to pass
 * accessoryPressable.
 */
function isControl(accessory: ReactNode) {
  if (!isValidElement<Actions>(accessory)) return false
  return Boolean(accessory.props.onPress || accessory.props.onLongPress)
}

function flipBySpace(event: KeyboardEvent, flip: () => void) {
  // A space typed in something inside the row bubbles up here too; only one pressed on the row
  // itself may flip it.
  if (event.key !== ' ' || event.target !== event.currentTarget) return
  // Keeps the space key from scrolling the page. This comes before the repeat check, so a key held
  // down doesn't scroll either, though it flips only once.
  event.preventDefault()
  if (!event.repeat) flip()
}

/**
 * Picks the ARIA attribute that fits the role. A toggle that is off gives the role switch and
 * aria-checked false; a ticked row with onPress and no role of its own is a button and gets
 * aria-pressed true. An undefined state adds nothing, so a plain button isn't announced as a
 * toggle.
 */
function stateOf(role: PressableProps['accessibilityRole'], on: boolean | undefined) {
  if (on === undefined || role === 'none') return {}
  if (role === 'button') return { 'aria-pressed': on }
  return role === 'tab' || role === 'option' ? { 'aria-selected': on } : { 'aria-checked': on }
}

/**
 * Names the lower layer of a layered row, which has no text inside it. Title "Inbox", an empty
 * subtitle and value 0 give "Inbox, 0": empty strings and elements are left out, while the number
 * 0 stays. For a badge without a badgeLabel, the badge element's own label prop is used.
 */
function spoken({ title, badge, badgeLabel, subtitle, value, alert }: RowProps) {
  const badgeText = isValidElement<{ label?: unknown }>(badge) ? badge.props.label : undefined
  return [title, badgeLabel ?? badgeText, subtitle, value, alert]
    .filter(part => (typeof part === 'string' && part) || typeof part === 'number')
    .join(', ')
}
