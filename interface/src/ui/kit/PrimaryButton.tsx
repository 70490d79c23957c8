/*
 * Draws a labelled button on top of ScalePressable. While `loading` it is disabled and shows a
 * spinner with optional progress instead of icon and label; the label stays its accessible name
 * throughout.
 */
import { haptics } from '@/lib/haptics'
import type { IconName } from './glyphs'
import { Icon } from './Icon'
import styles from './PrimaryButton.module.css'
import { ScalePressable } from './ScalePressable'
import { Spinner } from './Spinner'

type Props = {
  label: string
  onPress?: () => void
  disabled?: boolean
  loading?: boolean
  /** Beside the spinner: how far it has come. */
  progress?: string | null
  tone?: 'brand' | 'accent' | 'danger'
  icon?: IconName
}

/** The main action of a screen, as wide as its place. */
export function PrimaryButton({ label, onPress, disabled, loading, progress, tone = 'brand', icon }: Props) {
  return (
    <ScalePressable
      className={`${styles.button} ${styles[tone]}`}
      data-contrast="edge"
      scale={0.985}
      disabled={disabled || loading}
      accessibilityLabel={label}
      aria-busy={loading || undefined}
      onPress={() => {
        // Comes before the handler and also without one; a disabled or loading button never gets
        // here, since Pressable drops the press first.
        haptics.tap()
        onPress?.()
      }}
    >
      {loading ? (
        <>
          <Spinner />
          {progress && <span>{progress}</span>}
        </>
      ) : (
        <>
          {icon && <Icon name={icon} size={19} />}
          <span>{label}</span>
        </>
      )}
    </ScalePressable>
  )
}
