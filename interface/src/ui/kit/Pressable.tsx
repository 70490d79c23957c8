import type { CSSProperties, HTMLAttributes, KeyboardEvent, MouseEvent, PointerEvent, Ref } from 'react'
import { LONG_PRESS_OPENS_MENU } from '@/lib/context-menu'
import './contrast.css'
import { dropHold, moveHold, startHold } from './hold'
import './names-on-hover'
import styles from './Pressable.module.css'
import { useInStop } from './stop-context'

export type PressableProps = Omit<
  HTMLAttributes<HTMLElement>,
  'role' | 'onClick' | 'onContextMenu' | 'tabIndex' | 'aria-label'
> & {
  onPress?: (event: MouseEvent<HTMLElement>) => void
  onLongPress?: () => void
  delayLongPress?: number
  /** Opens this thing's menu: by right click, by the menu key, and by a long press where there is no mouse. */
  onMenu?: () => void
  disabled?: boolean
  /** How far beyond its edges a press still counts. */
  hitSlop?: number
  /** 'none' makes a plain area without a keyboard stop. Only such an area may hold other controls. */
  accessibilityRole?:
    | 'button'
    | 'link'
    | 'switch'
    | 'checkbox'
    | 'radio'
    | 'tab'
    | 'menuitem'
    | 'menuitemcheckbox'
    | 'option'
    | 'none'
  accessibilityLabel?: string
  /** Runs along with the text around it and breaks with its lines. */
  inline?: boolean
  /** Off for what is reached by keyboard some other way. */
  focusable?: boolean
  ref?: Ref<HTMLElement>
}

/** Whether this press is the element's own, and not one of a control inside it or of a sheet opened from it. */
const isOwn = ({ target, currentTarget }: { target: EventTarget; currentTarget: Element }) =>
  (target as Element).closest(`button, a, input, textarea, select, .${styles.area}, .${styles.run}`) ===
  currentTarget

const elements = { area: 'div', run: 'span', control: 'button' } as const

/** Whatever is pressed. Its looks while hovered and pressed are `:hover` and `:active` of the class given. */
export function Pressable({
  onPress,
  onLongPress,
  delayLongPress = 500,
  onMenu,
  disabled = false,
  hitSlop,
  accessibilityRole = 'button',
  accessibilityLabel,
  inline = false,
  focusable = true,
  className = '',
  style,
  ref,
  onPointerDown,
  onKeyDown,
  ...rest
}: PressableProps) {
  const area = accessibilityRole === 'none'
  const shape = area ? 'area' : inline ? 'run' : 'control'
  const Element = elements[shape]
  const inStop = useInStop()
  const reachable = !area && !disabled && focusable
  const held = disabled ? undefined : (onLongPress ?? (LONG_PRESS_OPENS_MENU ? onMenu : undefined))

  const press = (event: MouseEvent<HTMLElement>) => {
    if (disabled || !isOwn(event)) return
    // The second click of two selects a word.
    if (inline && event.detail > 1) return
    onPress?.(event)
  }
  const touch = (event: PointerEvent<HTMLElement>) => {
    onPointerDown?.(event)
    if (event.button !== 0 || !isOwn(event)) return
    dropHold()
    if (held) startHold(event, delayLongPress, held)
  }
  const openMenu = (event: MouseEvent<HTMLElement>) => {
    if (event.defaultPrevented || !event.currentTarget.contains(event.target as Node)) return
    // A finger's long press ends in this event too; where there is a hold, that one sees to it.
    const finger = (event.nativeEvent as globalThis.PointerEvent).pointerType === 'touch'
    const byHold = finger && held
    if (disabled || !(byHold || onMenu)) return
    event.preventDefault()
    if (byHold) return
    dropHold()
    onMenu?.()
  }
  const key = (event: KeyboardEvent<HTMLElement>) => {
    onKeyDown?.(event)
    // Enter held a moment too long would press again, also what the first press has opened.
    if (event.key === 'Enter' && event.repeat && isOwn(event)) event.preventDefault()
    else if (inline && (event.key === 'Enter' || event.key === ' ')) {
      event.preventDefault()
      event.currentTarget.click()
    }
  }

  return (
    <Element
      {...rest}
      type={shape === 'control' ? 'button' : undefined}
      role={area || (!inline && accessibilityRole === 'button') ? undefined : accessibilityRole}
      ref={ref as Ref<never>}
      className={`${styles.pressable} ${styles[shape]} ${hitSlop ? styles.slop : ''} ${className}`}
      style={hitSlop ? ({ '--hit-slop': `${-hitSlop}px`, ...style } as CSSProperties) : style}
      tabIndex={area ? undefined : reachable && !inStop ? 0 : -1}
      data-item={reachable && inStop ? '' : undefined}
      aria-label={accessibilityLabel}
      aria-disabled={disabled || rest['aria-disabled'] || undefined}
      onClick={press}
      onKeyDown={area ? onKeyDown : key}
      onPointerDown={touch}
      onContextMenu={openMenu}
      {...(held && {
        onPointerMove: moveHold,
        onPointerUp: dropHold,
        onPointerLeave: dropHold,
        onPointerCancel: dropHold,
      })}
    />
  )
}
