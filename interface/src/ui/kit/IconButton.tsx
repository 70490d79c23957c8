/*
 * Draws a square icon button: the tone picks its style class and how much of the square the icon
 * fills. Presses and long presses both run through ScalePressable and give a haptic before the
 * caller's handler. Without an onPress the button is passed on as disabled.
 */
import type { CSSProperties, ReactNode } from 'react'
import { haptics } from '@/lib/haptics'
import { Glass } from '@/ui/backdrop/Glass'
import type { IconName } from './glyphs'
import { Icon } from './Icon'
import styles from './IconButton.module.css'
import { ScalePressable } from './ScalePressable'

export type IconButtonTone = 'surface' | 'brand' | 'accent' | 'danger' | 'ghost' | 'ink' | 'plain' | 'glass'

type Props = {
  icon?: IconName
  /** Draws the icon of a glass button itself. */
  glyph?: (size: number, color: string) => ReactNode
  onPress?: () => void
  onLongPress?: () => void
  tone?: IconButtonTone
  size?: number
  disabled?: boolean
  accessibilityLabel?: string
  className?: string
  style?: CSSProperties
}

export function IconButton({
  icon,
  glyph,
  onPress,
  onLongPress,
  tone = 'surface',
  size = 44,
  disabled,
  accessibilityLabel,
  className = '',
  style,
}: Props) {
  const glass = tone === 'glass'
  // The icon is a share of the button, so it follows any size: at the default 44 it is 44 × 0.46 =
  // 20.24, on glass 21.12 and with the plain tone 22.88.
  const glyphSize = size * (glass ? 0.48 : tone === 'plain' ? 0.52 : 0.46)
  // On glass this is only the fallback, for when glyph is not given or returns null or undefined.
  const drawn = icon && <Icon name={icon} size={glyphSize} />
  return (
    <ScalePressable
      className={`${styles.button} ${styles[tone]} ${className}`}
      style={{ width: size, height: size, ...style }}
      disabled={disabled || !onPress}
      accessibilityLabel={accessibilityLabel}
      hitSlop={8}
      onPress={() => {
        haptics.select()
        onPress?.()
      }}
      delayLongPress={350}
      onLongPress={
        onLongPress &&
        (() => {
          haptics.tap()
          onLongPress()
        })
      }
    >
      {glass ? (
        <Glass className={styles.pane} contentClassName={styles.center} radius={size / 2}>
          {glyph?.(glyphSize, 'var(--brand)') ?? drawn}
        </Glass>
      ) : (
        drawn
      )}
    </ScalePressable>
  )
}
