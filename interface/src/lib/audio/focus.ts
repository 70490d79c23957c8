import { createStore, useStore } from '@/lib/store'

// Whoever plays, records or calls says so here, so that nobody sounds into it.

const owners = new Set<string>()
let ownersMade = 0

/** A name for one player, to register it under. */
export const playbackOwner = (kind: 'voice' | 'note' | 'video' | 'sticker') => `${kind}-${++ownersMade}`

/** Say true while it plays, and false when it stops or its view goes. */
export function setPlaybackAudio(owner: string, playing: boolean) {
  if (playing) owners.add(owner)
  else owners.delete(owner)
}

export const playbackAudioBusy = () => owners.size > 0

const recorders = new Set<string>()
const recording = createStore(false)

export function setRecordingAudio(recorder: 'voice' | 'note' | 'sticker', on: boolean) {
  if (on) recorders.add(recorder)
  else recorders.delete(recorder)
  recording.set(recorders.size > 0)
}

export const recordingAudioBusy = recording.get
export const useRecordingAudio = () => useStore(recording)

let inCall = false

export function setCallAudioBusy(busy: boolean) {
  inCall = busy
}

export const callAudioBusy = () => inCall
