import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { passFocus } from '@/ui/kit/pass-focus'
import css from './cards.module.css'

type Props = {
  label: string
  action: string
  hideLabel: string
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
