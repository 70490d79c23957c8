/*
 * Shows a dot, a running clock and, while the finger holds the button, the hint about sliding. The
 * clock stays at zero and the dot at rest until `since` holds a time.
 */
import { useEffect, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { every } from '@/lib/timers'
import measures from '@/ui/chat/metrics.module.css'
import { Txt } from '@/ui/kit/Txt'
import type { RecordingState } from './recording'
import css from './recording.module.css'

const TICK_MS = 200

function Elapsed({ since }: { since: number | null }) {
  const { callDuration } = useFormat()
  // `since` must come from `performance.now()` too, not from the date. With `since` at 1000 and
  // the clock at 4900 it gives 3.
  const read = () => (since === null ? 0 : Math.max(0, Math.floor((performance.now() - since) / 1000)))
  const [seconds, setSeconds] = useState(read)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads the clock
  useEffect(() => {
    // A recording that starts anew brings another `since`; reading at once avoids showing the old
    // count until the next tick.
    setSeconds(read())
    // Five reads a second keep the display close to the true change of second; an unchanged number
    // needs no new drawing.
    return since === null ? undefined : every(TICK_MS, () => setSeconds(read()))
  }, [since])
  return <Txt className={css.elapsed}>{callDuration(seconds)}</Txt>
}

/** What stands in place of the text while a voice message is recorded. */
export function RecordingInfo({ mode, since }: RecordingState) {
  const { chat } = useI18n().text
  return (
    <div className={`${measures.recordingInfo} ${css.info}`} role="timer" aria-label={chat.recording}>
      <span className={`${measures.recordingDot} ${since === null ? css.resting : css.live}`} />
      <Elapsed since={since} />
      {mode === 'hold' && (
        <Txt className={css.hint} variant="callout" tone="muted" numberOfLines={1}>
          {chat.slideToCancel}
        </Txt>
      )}
    </div>
  )
}
