/*
 * Records one short take from the microphone and answers through callbacks. Every ending goes
 * through `end`, where the first one wins and later ones do nothing. Opening the microphone takes
 * time, so a take may be over before it has begun, and both outcomes of `startRecorder` look at
 * `state` first.
 */
import { setRecordingAudio } from '@/lib/audio/focus'
import { type Recorder, startRecorder } from '@/lib/audio/microphone'
import { onLockEngaged } from '@/lib/lock/lock'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { every } from '@/lib/timers'

export const LONGEST_SECONDS = 5
const TICK_MS = 100
const BITS_PER_SECOND = 64_000

export type Take = { file: Blob; seconds: number }

type Ways = {
  /** Seconds so far. */
  onTick: (seconds: number) => void
  /** Null: nothing came of it. */
  onEnd: (take: Take | null) => void
  /** The microphone didn't open. */
  onFail: (error: unknown) => void
}

/** Records until it is stopped, the app locks or five seconds are over. `drop` lets go of it without an answer. */
export function recordTake({ onTick, onEnd, onFail }: Ways) {
  let recorder: Recorder | undefined
  let startedAt = 0
  let state: 'records' | 'stopped' | 'dropped' = 'records'
  const seconds = () => Math.min(LONGEST_SECONDS, (performance.now() - startedAt) / 1000)

  setRecordingAudio('sticker', true)
  // A lock keeps what was recorded, while leaving the account throws it away.
  const stops = [onLockEngaged(() => stop()), onAccountLeft(() => void end('dropped'))]

  async function end(next: 'stopped' | 'dropped') {
    if (state !== 'records') return
    state = next
    for (const off of stops) off()
    // Taken before the wait, so that the time it takes to stop isn't counted.
    const length = seconds()
    const made = await recorder?.stop().catch(() => null)
    setRecordingAudio('sticker', false)
    if (next === 'stopped') onEnd(made?.file.size ? { file: made.file, seconds: length } : null)
  }
  const stop = () => void end('stopped')

  startRecorder(BITS_PER_SECOND).then(
    opened => {
      // It was ended while the microphone was still opening, so the recorder is stopped at once.
      if (state !== 'records') return void opened.stop()
      recorder = opened
      // The clock starts here, so waiting for the microphone costs none of the five seconds.
      startedAt = performance.now()
      const tick = () => {
        onTick(seconds())
        if (seconds() >= LONGEST_SECONDS) stop()
      }
      stops.push(every(TICK_MS, tick))
    },
    error => {
      if (state !== 'records') return
      // Dropping first keeps `onEnd` silent, so that `onFail` is the one answer.
      void end('dropped')
      onFail(error)
    },
  )
  return { stop, drop: () => void end('dropped') }
}
