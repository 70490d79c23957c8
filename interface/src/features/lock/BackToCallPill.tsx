import { returnToCall } from '@/features/call/entry'
import { useI18n } from '@/i18n/i18n'
import { useActiveCall } from '@/providers/messenger/shown-call'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './BackToCallPill.module.css'

/** A call goes on behind the lock, and its screen may be used without the code. */
export function BackToCallPill() {
  const { calls } = useI18n().text
  const call = useActiveCall()
  if (!call) return null
  return (
    <Pressable className={css.pill} onPress={returnToCall}>
      <Icon name={call.video ? 'videocam' : 'call'} size={18} />
      {calls.backToCall}
    </Pressable>
  )
}
