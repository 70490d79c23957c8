import {
  callAudioBusy,
  onAudioChange,
  playbackAudioBusy,
  playbackOwner,
  recordingAudioBusy,
  setPlaybackAudio,
} from '@/lib/audio/focus'
import { createPlayer } from '@/lib/audio/player'
import { onLockEngaged } from '@/lib/lock/lock'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { createStore, useStore } from '@/lib/store'
import { createAlarms } from '@/lib/timers'

/** For a sound that never tells its end. */
const LONGEST_MS = 12_500

/** The address of what plays now. */
const playing = createStore<string | null>(null)
let finishCurrent = () => {}

export const useSoundPlaying = (uri: string | undefined) =>
  useStore(playing, now => uri !== undefined && now === uri)

export const playingSound = playing.get
export const stopStickerSound = () => finishCurrent()

/** Whether something else sounds or records. */
export const stickerSoundBusy = (owner?: string) =>
  callAudioBusy() || recordingAudioBusy() || playbackAudioBusy(owner)

/** Plays a sound, or a piece of it in seconds, in place of the last one. Whatever else sounds goes before it. */
export async function playStickerSound(
  uri: string,
  { start = 0, length = 0 }: { start?: number; length?: number } = {},
): Promise<'played' | 'busy' | 'failed'> {
  finishCurrent()
  if (stickerSoundBusy()) return 'busy'
  const player = createPlayer(uri)
  const owner = playbackOwner('sticker')
  const alarms = createAlarms()
  let over = false
  function finish() {
    if (over) return
    over = true
    alarms.stopAll()
    for (const stop of stops) stop()
    player.release()
    setPlaybackAudio(owner, false)
    finishCurrent = () => {}
    playing.set(null)
  }
  const stops = [
    player.watch(({ finished, failed }) => {
      if (finished || failed) finish()
    }),
    onAudioChange(() => stickerSoundBusy(owner) && finish()),
    onLockEngaged(finish),
    onAccountLeft(finish),
  ]
  finishCurrent = finish
  playing.set(uri)
  setPlaybackAudio(owner, true)
  alarms.set('longest', LONGEST_MS, finish)
  if (start > 0) player.seek(start)
  const began = await player.play()
  if (!began) finish()
  if (over) return 'failed'
  if (length > 0) alarms.set('end', Math.round(1000 * length), finish)
  return 'played'
}
