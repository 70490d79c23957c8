/*
 * Fits the call's controls to the width of their row and draws a single one. The caller asks
 * `controlFit` once for the whole row and hands the size to each control, which scales its
 * corners, icon and text from it.
 */
import type { CSSProperties } from 'react'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { ScalePressable } from '@/ui/kit/ScalePressable'
import css from './controls.module.css'

const CONTROL_FULL = 74
const CONTROL_MIN = 48
const CONTROL_GAP = 12
const TIGHT_GAP = 6

/** What so many controls measure in a row of that width; too many go on in a second row. */
export function controlFit(count: number, width: number): { size: number; gap: number } {
  const full = count * CONTROL_FULL + (count - 1) * CONTROL_GAP
  // A count of zero leaves here too, before the division below. Three controls need 3 × 74 + 2 ×
  // 12 = 246 px and keep their full size from that width on.
  if (count <= 0 || full <= width) return { size: CONTROL_FULL, gap: CONTROL_GAP }
  const size = Math.floor((width - TIGHT_GAP * (count - 1)) / count)
  // Six controls in 300 px would get floor(270 / 6) = 45 px each, and are held at 48.
  return { size: Math.min(CONTROL_FULL, Math.max(CONTROL_MIN, size)), gap: TIGHT_GAP }
}

function measures(size: number, label: string): CSSProperties {
  const isFull = size >= CONTROL_FULL
  // At size 57 a label of 10 letters gets the smaller of 0.17 × 57 = 9.69 and 53 / 7.4 = 7.16,
  // which is then raised to the floor of 7.5.
  const text = Math.max(7.5, Math.min(0.17 * size, (size - 4) / (0.74 * Math.max(1, label.length))))
  return {
    width: size,
    height: size,
    borderRadius: isFull ? 28 : Math.round(0.38 * size),
    gap: isFull ? 5 : 3,
    fontSize: isFull ? 11 : text,
  }
}

type Props = {
  icon: IconName
  label: string
  size: number
  /** White, as what is on. */
  on?: boolean
  danger?: boolean
  onPress: () => void
}

export function CallControl({ icon, label, size, on, danger, onPress }: Props) {
  const looks = [css.control, on && css.on, danger && css.danger]
  return (
    <ScalePressable
      scale={0.94}
      className={looks.filter(Boolean).join(' ')}
      style={measures(size, label)}
      accessibilityLabel={label}
      aria-pressed={danger ? undefined : Boolean(on)}
      onPress={onPress}
    >
      <span className={danger ? css.down : undefined}>
        <Icon name={icon} size={size >= CONTROL_FULL ? 24 : Math.round(0.36 * size)} />
      </span>
      <span className={css.label}>{label}</span>
    </ScalePressable>
  )
}
