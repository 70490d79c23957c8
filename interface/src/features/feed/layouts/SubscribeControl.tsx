/*
 * Shows a check mark for a joined channel and a subscribe button for any other, leaving the state
 * and the work to the caller.
 */
import { useI18n } from '@/i18n/i18n'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import css from './layouts.module.css'

type Props = { joined: boolean; busy: boolean; compact?: boolean; onSubscribe: () => void }

export function SubscribeControl({ joined, busy, compact, onSubscribe }: Props) {
  const { browse } = useI18n().text
  if (joined)
    return (
      <Icon name="checkmark-circle" size={22} color="var(--positive)" accessibilityLabel={browse.joined} />
    )
  // While busy, the spinner takes the place of the word, but the label still names the button.
  return (
    <Pressable
      className={`${css.subscribe} ${compact ? css.compact : ''}`}
      accessibilityLabel={browse.subscribe}
      aria-busy={busy || undefined}
      onPress={onSubscribe}
    >
      {busy ? <Spinner size={14} /> : browse.subscribe}
    </Pressable>
  )
}
