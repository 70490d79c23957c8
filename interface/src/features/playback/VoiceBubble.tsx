/*
 * Draws a voice message as a play button, a wave of bars and a time. The bubble looks up its own
 * message id in the shared playback stores. While its message is the current one, a part that
 * reads the clock shows how much has been heard and lets it be scrubbed; otherwise a still wave
 * stands there with the declared length, or with a text that the voice is empty. A press on the
 * button goes out through `onPlay`.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { voiceLooksEmpty } from '@/lib/audio/empty'
import { entryId } from '@/lib/messenger/send-queue'
import { useStore } from '@/lib/store'
import { WAVE_BAR_WIDTH, WAVE_BARS, WAVE_GAP, WAVE_WIDTH } from '@/ui/chat/metrics'
import measures from '@/ui/chat/metrics.module.css'
import { Txt } from '@/ui/kit/Txt'
import type { MediaProps } from '@/ui/message/kinds'
import { PlayButton } from './PlayButton'
import css from './playback.module.css'
import { playback, playbackClock, unplayable } from './playing'
import { Rate } from './Rate'
import { Transcript, TranscriptButton } from './Transcript'
import { useScrub } from './useScrub'
import { waveOf } from './wave'

const WAVE_HEIGHT = 22

const lines = (heights: readonly number[]) =>
  heights
    .map((height, n) => {
      // The centre of the bar, since a stroke spreads half its width to either side; the first bar
      // thus begins at 0.
      const x = n * (WAVE_BAR_WIDTH + WAVE_GAP) + WAVE_BAR_WIDTH / 2
      // The round ends reach beyond the line.
      const half = (height - WAVE_BAR_WIDTH) / 2
      // Centred on the middle of the height. With a stroke 2 wide, a bar 10 high gives a `half` of
      // 4: the line runs from y 7 to 15, and its ends reach 6 and 16.
      return `M${x} ${WAVE_HEIGHT / 2 - half}v${2 * half}`
    })
    .join('')

function Wave({ seed, heard = 0 }: { seed: string; heard?: number }) {
  const heights = waveOf(seed)
  // `heard` is a share from 0 to 1. Below half a bar this rounds to 0, and no second path is
  // drawn.
  const bars = Math.round(heard * WAVE_BARS)
  return (
    <svg
      className={css.wave}
      width={WAVE_WIDTH}
      height={WAVE_HEIGHT}
      strokeWidth={WAVE_BAR_WIDTH}
      data-contrast="share"
      aria-hidden
    >
      <path d={lines(heights)} />
      {bars > 0 && <path className={css.heard} d={lines(heights.slice(0, bars))} />}
    </svg>
  )
}

function Time({ seconds }: { seconds: number }) {
  const { callDuration } = useFormat()
  return (
    <Txt variant="caption" tone="muted">
      {callDuration(Math.max(0, Math.round(seconds)))}
    </Txt>
  )
}

/** The only part that moves with the player. */
function Playing({ seed, declared }: { seed: string; declared: number }) {
  const { chat } = useI18n().text
  const { position, duration } = useStore(playbackClock)
  // The clock holds a duration of 0 until the player has told one, so the declared length stands
  // in.
  const total = Math.round(duration || declared)
  // Rounding can put the total below the real length: at 4.3 s of 4.3 the total is 4, and without
  // the limit the share would pass 1.
  const at = Math.min(position, total)
  // `share` is set only during a drag and then goes before the player's position, in the wave and
  // in the time.
  const { share, area } = useScrub({ label: chat.voiceMessage, position: at, duration: total })
  return (
    <>
      <div className={css.scrub} {...area}>
        <Wave seed={seed} heard={share ?? (total && at / total)} />
      </div>
      <span className={css.time}>
        <Time seconds={share === undefined ? at : share * total} />
        <Rate />
      </span>
    </>
  )
}

export function VoiceBubble({ message, first, filled, onPlay }: MediaProps) {
  const { id, status } = message
  const { chat } = useI18n().text
  const active = useStore(playback, ({ current }) => current?.id === id)
  const broken = useStore(unplayable, ids => ids.has(id))
  // What isn't sent yet is neither judged empty nor offered a transcript.
  const pending = status === 'pending' || status === 'failed'
  const empty = !pending && (broken || voiceLooksEmpty(first.size, first.durationMs))
  const seed = entryId(id)
  // From milliseconds to the seconds that the clock counts in; an unknown length becomes 0.
  const declared = (first.durationMs ?? 0) / 1000
  return (
    <div className={`${measures.voice} ${css.voice} ${filled ? css.filled : ''}`}>
      <PlayButton
        id={id}
        className={measures.voiceButton}
        waits={status === 'pending'}
        empty={empty}
        onPress={onPlay}
      />
      <div className={css.sound}>
        {active ? (
          <Playing seed={seed} declared={declared} />
        ) : (
          <>
            <Wave seed={seed} />
            {empty ? (
              <Txt className={css.time} variant="caption" tone="muted">
                {chat.voiceEmptyBubble}
              </Txt>
            ) : (
              <span className={css.time}>
                <Time seconds={declared} />
              </span>
            )}
          </>
        )}
      </div>
      {!pending && !empty && <TranscriptButton id={id} />}
      <Transcript id={id} />
    </div>
  )
}
