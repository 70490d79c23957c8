/*
 * Shows one line with a button that turns notifications on and another that hides the line, as
 * long as usePushOff says so. PushOff takes the state and both handlers from that hook and passes
 * them with the texts to PushOffRow, which keeps no state of its own.
 */
import { useI18n } from '@/i18n/i18n'
import { usePushOff } from '@/lib/push/permission'
import { pushStringsFrom } from '@/lib/push/system'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { passFocus } from '@/ui/kit/pass-focus'
import css from './cards.module.css'

type Props = {
  label: string
  action: string
  hideLabel: string
  /**
   * Like onHide it is called without arguments: the row wraps both, so nothing of the press
   * reaches them.
   */
  onTurnOn: () => void
  onHide: () => void
}

/** One quiet line: notifications are off. */
export const PushOffRow = ({ label, action, hideLabel, onTurnOn, onHide }: Props) => (
  <div ref={passFocus} className={css.line}>
    <Icon name="notifications-off-outline" size={15} />
    <Pressable className={css.turnOn} accessibilityLabel={`${label}. ${action}`} onPress={() => onTurnOn()}>
      <span className={css.label}>{label}</span>
      <span className={css.word}>{action}</span>
    </Pressable>
    <Pressable hitSlop={8} accessibilityLabel={hideLabel} onPress={() => onHide()}>
      <Icon name="close" size={15} />
    </Pressable>
  </div>
)

/** Where the system keeps notifications back. */
export function PushOff() {
  const { settings } = useI18n().text
  const push = usePushOff(pushStringsFrom(settings))
  return (
    push.show && (
      <PushOffRow
        label={settings.pushOff}
        action={settings.pushOffTurnOn}
        hideLabel={settings.pushOffHide}
        onTurnOn={push.turnOn}
        onHide={push.hide}
      />
    )
  )
}
