import { createStore, useStore } from '@/lib/store'

// Whoever plays, records or calls says so here, so that nobody sounds into it.

const owners = new Set<string>()
let ownersMade = 0
/** Rises with each change of what sounds here. */
const changes = createStore(0)
const changed = () => changes.set(changes.get() + 1)
/** Whoever must give way to the others looks again then. */
export const onAudioChange = changes.subscribe

/** A name for one player, to register it under. */
export const playbackOwner = (kind: 'voice' | 'note' | 'video' | 'sticker') => `${kind}-${++ownersMade}`

/** Say true while it plays, and false when it stops or its view goes. */
export function setPlaybackAudio(owner: string, playing: boolean) {
  if (playing) owners.add(owner)
  else owners.delete(owner)
  changed()
}

/** `besides`: whoever asks. */
export const playbackAudioBusy = (besides = '') => owners.size > (owners.has(besides) ? 1 : 0)

const recorders = new Set<string>()
const recording = createStore(false)

export function setRecordingAudio(recorder: 'voice' | 'note' | 'sticker', on: boolean) {
  if (on) recorders.add(recorder)
  else recorders.delete(recorder)
  recording.set(recorders.size > 0)
  changed()
}

export const recordingAudioBusy = recording.get
export const useRecordingAudio = () => useStore(recording)

let inCall = false

export function setCallAudioBusy(busy: boolean) {
  inCall = busy
  changed()
}

export const callAudioBusy = () => inCall
