/*
 * Shows the running call as a bar with its title and duration; a press brings the call's screen
 * back. The clock redraws itself each second, so the rest of the bar needn't.
 */
import { useEffect, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { every } from '@/lib/timers'
import type { ActiveCallInfo } from '@/providers/messenger/shown-call'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './CallBar.module.css'
import { runningCall } from './running'

/**
 * Since must come from performance.now() too, not from Date. 1600 ms give 2 seconds, and a start
 * still ahead gives 0.
 */
const secondsSince = (since: number) => Math.max(0, Math.round((performance.now() - since) / 1000))

function Clock({ since }: { since: number }) {
  const { callDuration } = useFormat()
  const [seconds, setSeconds] = useState(() => secondsSince(since))
  useEffect(() => {
    const tick = () => setSeconds(secondsSince(since))
    // Ticks at once, because a changed start would otherwise show the old duration for a second.
    tick()
    return every(1000, tick)
  }, [since])
  return <span className={css.clock}>{callDuration(seconds)}</span>
}

export function CallBar({ call }: { call: ActiveCallInfo }) {
  const { calls } = useI18n().text
  return (
    <div className={css.slot}>
      <Pressable
        className={css.bar}
        accessibilityLabel={calls.backToCall}
        onPress={() => runningCall()?.show()}
      >
        <Icon name={call.video ? 'videocam' : 'call'} size={15} />
        <span className={css.ongoing}>{calls.ongoing}</span>
        <Clock since={call.since} />
        <span className={css.title}>{call.title}</span>
      </Pressable>
    </div>
  )
}
