/*
 * Shows a dot, the elapsed time and, while the voice state is 'hold', the hint to slide for
 * cancelling; the time comes from outside, as nothing here counts.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import measures from '@/ui/chat/metrics.module.css'
import { Txt } from '@/ui/kit/Txt'
import css from './Composer.module.css'
import type { VoiceState } from './composer-props'

type Props = { voice: VoiceState; live?: boolean; ms?: number }

/** What stands in place of the text while a voice message is recorded. */
export function RecordingInfo({ voice, live = true, ms = 0 }: Props) {
  const { chat } = useI18n().text
  const { callDuration } = useFormat()
  // Only full seconds count, so 1999 ms still shows as one second.
  return (
    <div className={`${measures.recordingInfo} ${css.recording}`}>
      <span className={`${measures.recordingDot} ${live ? css.live : css.resting}`} />
      <Txt className={css.elapsed}>{callDuration(Math.floor(ms / 1000))}</Txt>
      {voice === 'hold' && (
        <Txt className={css.hint} variant="callout" tone="muted" numberOfLines={1}>
          {chat.slideToCancel}
        </Txt>
      )}
    </div>
  )
}
