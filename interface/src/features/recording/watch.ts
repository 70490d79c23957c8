/** Anything above it is sound: even a quiet room is louder. */
const SIGNAL_DB = -150
const FIRST_SOUND_MS = 2000
const LOST_SOUND_MS = 6000
/** The page slept in between. */
const GAP_MS = 1000

/** What is known of a running recording's sound; times in ms. */
export type MicWatch = {
  startedAt: number
  lastSoundAt: number | null
  lastSampleAt: number
  restarted: boolean
}

export type MicSample = { at: number; live: boolean; level?: number }

export const watchFrom = (at: number, restarted = false): MicWatch => ({
  startedAt: at,
  lastSoundAt: null,
  lastSampleAt: at,
  restarted,
})

/** `restart`: no sound came; `silent`: nor then; `lost`: it has stopped. */
export function micStep(watch: MicWatch, { at, live, level = 0 }: MicSample) {
  const passed = at - watch.lastSampleAt
  const slept = passed > GAP_MS ? passed : 0
  const startedAt = watch.startedAt + slept
  const heard = live && level > SIGNAL_DB
  const lastSoundAt = heard ? at : watch.lastSoundAt && watch.lastSoundAt + slept
  const next: MicWatch = { ...watch, startedAt, lastSoundAt, lastSampleAt: at }
  let action: 'wait' | 'restart' | 'silent' | 'lost' = 'wait'
  if (lastSoundAt === null) {
    if (at - startedAt >= FIRST_SOUND_MS) action = watch.restarted ? 'silent' : 'restart'
  } else if (at - lastSoundAt >= LOST_SOUND_MS) action = 'lost'
  return { next, action }
}
