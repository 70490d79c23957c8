/*
 * Draws the row of dots and the pad of digits that every passcode step shares. Neither keeps
 * state: the dots show the counts they are given, and the pad passes each press on to its owner.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import css from './pad.module.css'

type DotsProps = { total: number; filled: number /** Shakes at every change but the first. */; shake: number }

export function PasscodeDots({ total, filled, shake }: DotsProps) {
  const { text, fill } = useI18n()
  // `shake` is also the key, so each miss builds the row anew and its animation starts from the
  // beginning. At 0 the shaking class is left out.
  return (
    <div
      key={shake}
      className={`${css.dots} ${shake ? css.shaking : ''}`}
      role="img"
      aria-label={fill(text.passcode.dots, { n: filled, total })}
    >
      {Array.from({ length: total }, (_, n) => (
        <span key={n} data-filled={n < filled || undefined} />
      ))}
    </div>
  )
}

type PadProps = { onDigit: (digit: string) => void; onDelete: () => void; disabled: boolean }

export function PasscodePad({ onDigit, onDelete, disabled }: PadProps) {
  const { passcode } = useI18n().text
  // Wraps an action for the pad alone; digits from the keyboard don't come through here and give
  // no haptic tick.
  const press = (act: () => void) => () => {
    haptics.select()
    act()
  }
  return (
    <TabStop className={css.pad}>
      {[...'1234567890'].map(digit => (
        <Pressable key={digit} className={css.key} disabled={disabled} onPress={press(() => onDigit(digit))}>
          {digit}
        </Pressable>
      ))}
      <Pressable
        className={`${css.key} ${css.bare}`}
        accessibilityLabel={passcode.deleteDigit}
        disabled={disabled}
        onPress={press(onDelete)}
      >
        <Icon name="backspace-outline" size={26} />
      </Pressable>
    </TabStop>
  )
}
