import african from '@/../assets/sounds/in-african.mp3'
import chime from '@/../assets/sounds/in-chime.mp3'
import modern from '@/../assets/sounds/in-modern.mp3'
import retro from '@/../assets/sounds/in-retro.mp3'
import signal from '@/../assets/sounds/in-signal.mp3'
import velmo from '@/../assets/sounds/in-velmo.mp3'
import sentSound from '@/../assets/sounds/sent.mp3'
import { playbackAudioBusy, recordingAudioBusy } from './audio/focus'
import { type AudioPlayer, createPlayer } from './audio/player'
import { createSetting } from './storage/setting'
import { useStore } from './store'
import { later } from './timers'

export type IncomingSound = { id: string; source: string }

export const INCOMING_SOUNDS: readonly IncomingSound[] = [
  { id: 'signal', source: signal },
  { id: 'velmo', source: velmo },
  { id: 'chime', source: chime },
  { id: 'african', source: african },
  { id: 'modern', source: modern },
  { id: 'retro', source: retro },
]
export const DEFAULT_INCOMING = 'signal'

const PREVIEW_MS = 6000
/** A sound that comes later than this no longer belongs to its message. */
const PATIENCE_MS = 3000

const isBuiltIn = (id: string | null) => INCOMING_SOUNDS.some(sound => sound.id === id)
const isFile = (id: string) => id.startsWith('file:')

const enabled = createSetting(
  'velmo.sounds',
  text => text !== 'off',
  on => (on ? 'on' : 'off'),
  { shared: true },
)
const choice = createSetting(
  'velmo.sound.received',
  text => (text !== null && (isBuiltIn(text) || isFile(text)) ? text : DEFAULT_INCOMING),
  String,
  { shared: true },
)

export const soundsEnabled = enabled.get
export const useSoundsEnabled = () => useStore(enabled)
export const setSoundsEnabled = enabled.set

/** The id of a built-in sound, or the address of the person's own file. */
export const incomingChoice = choice.get
export const useIncomingChoice = () => useStore(choice)

export const setIncomingChoice = choice.set
// Chosen in another tab, too.
choice.subscribe(() => {
  received?.release()
  received = null
})

/** Notifications can't play the person's own file. */
export const pushSoundId = () => (isBuiltIn(choice.get()) ? choice.get() : DEFAULT_INCOMING)

let sent: AudioPlayer | null = null
let received: AudioPlayer | null = null

function tryPlayer(source: string): AudioPlayer | null {
  try {
    return createPlayer(source)
  } catch {
    return null
  }
}

function makeSent() {
  sent ??= tryPlayer(sentSound)
  return sent
}

function makeReceived() {
  const id = choice.get()
  const source = INCOMING_SOUNDS.find(sound => sound.id === id)?.source ?? id
  received ??= tryPlayer(source)
  return received
}

/** Loads both sounds, so that the first message is heard at once. */
export function warmSounds() {
  if (!enabled.get()) return
  makeSent()
  makeReceived()
}

function whenLoaded(player: AudioPlayer, run: () => void) {
  if (player.status().loaded) return run()
  const stop = player.watch(({ loaded }) => {
    if (!loaded) return
    stop()
    run()
  })
  later(PATIENCE_MS, stop)
}

function playFromStart(player: AudioPlayer | null) {
  if (!player) return
  whenLoaded(player, () => {
    player.pause()
    player.seek(0)
    void player.play()
  })
}

const isTaken = () => recordingAudioBusy() || playbackAudioBusy()

export function playSent() {
  if (enabled.get() && !isTaken()) playFromStart(makeSent())
}

/** `force`: the person has just chosen the sound and wants to hear it, also while the sounds are off. */
export function playReceived(force = false) {
  if (isTaken()) return
  if (force) later(0, () => playFromStart(makeReceived()))
  else if (enabled.get()) playFromStart(makeReceived())
}

let stopPreview = () => {}

/** Plays a sound once, in the place of the one that is being tried. */
export function preview(source: string) {
  stopPreview()
  const player = tryPlayer(source)
  if (!player) return
  const stopTimer = later(PREVIEW_MS, () => stopPreview())
  player.watch(({ finished }) => {
    if (finished) stopPreview()
  })
  stopPreview = () => {
    stopPreview = () => {}
    stopTimer()
    player.release()
  }
  whenLoaded(player, () => void player.play())
}

/** A chosen file is played from where it lies. */
export const keepSound = (address: string) => address
