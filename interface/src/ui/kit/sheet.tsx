import { type CSSProperties, type ReactNode, useCallback, useRef } from 'react'
import { useStartI18n } from '@/i18n/start'
import { later } from '@/lib/timers'
import { typeAhead } from '@/lib/type-ahead'
import { Glass } from '@/ui/backdrop/Glass'
import type { IconName } from './glyphs'
import { Icon } from './Icon'
import { Pressable } from './Pressable'
import styles from './sheet.module.css'
import './springs.css'
import { Txt } from './Txt'
import { useSheetRowTextStyle } from './text-direction'

export const SHEET_SCRIM = 'rgba(8,14,25,0.45)'

const MENU_SCRIM = 'rgba(8,14,25,0.1)'

/** The dimmed page behind a sheet, or hardly dimmed behind a small menu; a press on it closes both. */
export function SheetBackdrop({ onPress, light }: { onPress: () => void; light?: boolean }) {
  const { text } = useStartI18n()
  return (
    <Pressable
      className={`${styles.backdrop} ${light ? '' : styles.dark}`}
      style={{ background: light ? MENU_SCRIM : SHEET_SCRIM }}
      focusable={false}
      accessibilityLabel={text.common.cancel}
      onPress={() => onPress()}
    />
  )
}

type RiseProps = { children: ReactNode; className?: string; style?: CSSProperties }

/** Rises into its place; beside its parts, presses reach what lies behind. */
export const SheetRise = ({ children, className = '', style }: RiseProps) => (
  <div className={`${styles.rise} ${className}`} style={style}>
    {children}
  </div>
)

/** The same at the lower edge: a card, and the one under it that closes both. */
export const SheetColumn = ({ children, className = '' }: Omit<RiseProps, 'style'>) => (
  <SheetRise className={`${styles.column} ${className}`}>{children}</SheetRise>
)

type RowProps = {
  label: string
  hint?: string
  icon?: IconName
  danger?: boolean
  selected?: boolean
  onPress: () => void
  accessibilityLabel?: string
  /** Of a menu. */
  accessibilityRole?: 'button' | 'menuitem'
  dense?: boolean
}

export function SheetRow({
  label,
  hint,
  icon,
  danger,
  selected,
  onPress,
  accessibilityLabel,
  accessibilityRole,
  dense,
}: RowProps) {
  const textStyle = useSheetRowTextStyle()
  return (
    <Pressable
      className={`${styles.row} ${dense ? styles.dense : ''} ${danger ? styles.danger : ''}`}
      accessibilityLabel={accessibilityLabel}
      accessibilityRole={accessibilityRole}
      aria-pressed={selected}
      onPress={() => onPress()}
    >
      <span className={styles.texts} style={textStyle}>
        <Txt className={styles.label} numberOfLines={2}>
          {label}
        </Txt>
        {hint && (
          <Txt variant="callout" tone="muted">
            {hint}
          </Txt>
        )}
      </span>
      {selected ? (
        <Icon name="checkmark" size={20} color="var(--brand)" />
      ) : (
        icon && <Icon name={icon} size={22} />
      )}
    </Pressable>
  )
}

export const SheetSeparator = () => <div className={styles.separator} />

type CancelProps = { onPress: () => void; label?: string; hidden?: boolean }

/** The card under a sheet that closes it. Hidden, it keeps its room. */
export function SheetCancel({ onPress, label, hidden }: CancelProps) {
  const { text } = useStartI18n()
  return (
    <Pressable
      className={styles.cancel}
      style={{ visibility: hidden ? 'hidden' : undefined }}
      onPress={() => onPress()}
    >
      <Glass strong className={styles.card} contentClassName={styles.cardText}>
        {label ?? text.common.cancel}
      </Glass>
    </Pressable>
  )
}

/** In a hidden window no frame comes. */
const NO_FRAME_MS = 100

/**
 * Runs what was picked once its sheet has been told to close, so that a dialog it opens is not closed with it.
 * `close` learns whether something was picked. Hand `runPending` to the modal as `onDismiss`.
 */
export function useSheetPick(close: (picked: boolean) => void) {
  const pending = useRef<() => void>(undefined)
  const runPending = useCallback(() => {
    const action = pending.current
    pending.current = undefined
    action?.()
  }, [])
  const pick = (action?: () => void) => {
    pending.current = action
    close(true)
    requestAnimationFrame(runPending)
    later(NO_FRAME_MS, runPending)
    later(NO_FRAME_MS, typeAhead())
  }
  return { pick, runPending }
}
