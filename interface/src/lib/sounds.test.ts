/*
 * Runs the message sounds against a fake player and a fake `localStorage`. Each test gets its
 * functions from `open`, which fills the storage and then imports the modules anew. What the
 * players do ends up in the shared `log`, which the tests compare in order, often emptying it with
 * `splice(0)` between steps. Time moves by fake timers, so waits of seconds are exact to the
 * millisecond.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AudioStatus } from './audio/player'

const kept = new Map<string, string>()
/** What each player did, by the end of its file's name. */
const log: string[] = []
let players: ReturnType<typeof fakePlayer>[]
/**
 * Read when a player is made; afterwards `tell` changes the state of that player.
 */
let loadsAtOnce = true

function fakePlayer(source: string) {
  const name = source.split('/').at(-1)!.split('.')[0]!
  const listeners = new Set<(status: AudioStatus) => void>()
  const status = { loaded: loadsAtOnce, finished: false } as AudioStatus
  return {
    listeners,
    tell(change: Partial<AudioStatus>) {
      Object.assign(status, change)
      // Goes over a copy, since a listener may unsubscribe itself or release the player, which
      // clears the set, while it is being told.
      for (const listener of [...listeners]) listener(status)
    },
    status: () => status,
    watch(listener: (status: AudioStatus) => void) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    play: async () => log.push(name),
    pause: () => {},
    seek: () => {},
    release() {
      listeners.clear()
      log.push(`${name} released`)
    },
  }
}

// `players` is looked up when a player is made, not when the mock is set up, so the fresh array
// from `beforeEach` is the one filled.
vi.mock('./audio/player', () => ({
  createPlayer(source: string) {
    players.push(fakePlayer(source))
    return players.at(-1)
  },
}))

async function open(stored: Record<string, string> = {}) {
  for (const [key, text] of Object.entries(stored)) kept.set(key, text)
  return { ...(await import('./audio/focus')), ...(await import('./sounds')) }
}

beforeEach(() => {
  // Without this the next import would return the same modules, with the last test's players and
  // its count of playback owners.
  vi.resetModules()
  vi.useFakeTimers()
  kept.clear()
  log.length = 0
  players = []
  loadsAtOnce = true
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
  })
})

test('off means silent, but a sound that is being chosen plays', async () => {
  const { playReceived, playSent } = await open({ 'velmo.sounds': 'off' })
  playSent()
  playReceived()
  expect(log).toEqual([])
  playReceived(true)
  // A forced sound starts from a timer of 0 ms, so nothing is logged before the timers run.
  vi.runAllTimers()
  expect(log).toEqual(['in-signal'])
})

test('nothing sounds into a player or a recorder', async () => {
  const { playbackOwner, playReceived, playSent, setPlaybackAudio, setRecordingAudio } = await open()
  const [first, second] = [playbackOwner('video'), playbackOwner('video')]
  expect([first, second]).toEqual(['video-1', 'video-2'])
  const tryAll = () => {
    playSent()
    playReceived()
    playReceived(true)
    vi.runAllTimers()
    return log.splice(0)
  }
  setPlaybackAudio(first, true)
  setPlaybackAudio(second, true)
  // The second video still holds the audio, so letting go of the first must not end the silence.
  setPlaybackAudio(first, false)
  expect(tryAll()).toEqual([])
  setPlaybackAudio(second, false)
  setRecordingAudio('voice', true)
  // Said twice but taken back once below: a recorder counts by its name, not by the number of
  // calls.
  setRecordingAudio('voice', true)
  expect(tryAll()).toEqual([])
  setRecordingAudio('voice', false)
  expect(tryAll()).toEqual(['sent', 'in-signal', 'in-signal'])
})

test.each([
  ['chime', 'in-chime', 'chime'],
  ['file:///music/own.mp3', 'own', 'signal'],
  ['gone', 'in-signal', 'signal'],
])('the stored choice %s plays %s and notifies with %s', async (stored, played, pushed) => {
  const { playReceived, pushSoundId, setIncomingChoice } = await open({ 'velmo.sound.received': stored })
  playReceived()
  // A file of one's own is played but can't be used by notifications, and an unknown id falls back
  // to `signal` for both.
  expect([log[0], pushSoundId()]).toEqual([played, pushed])
  setIncomingChoice('retro')
  playReceived()
  expect(log.slice(1)).toEqual([`${played} released`, 'in-retro'])
})

test('one sound is tried at a time, for six seconds at most', async () => {
  const { preview } = await open()
  preview('/a.mp3')
  preview('/b.mp3')
  expect(log.splice(0)).toEqual(['a', 'a released', 'b'])
  vi.advanceTimersByTime(5999)
  expect(log).toEqual([])
  vi.advanceTimersByTime(1)
  expect(log.splice(0)).toEqual(['b released'])
  preview('/c.mp3')
  players.at(-1)!.tell({ finished: true })
  // Runs out the six seconds as well: a timer left over from the finished preview would show up as
  // a second release.
  vi.runAllTimers()
  expect(log).toEqual(['c', 'c released'])
})

test('a sound that takes more than three seconds to load stays silent', async () => {
  loadsAtOnce = false
  const { playSent } = await open()
  playSent()
  vi.advanceTimersByTime(2999)
  players[0]!.tell({ loaded: true })
  expect(log.splice(0)).toEqual(['sent'])
  // The player for sent messages is kept and used again, so it has to be unloaded by hand before
  // the second try can wait.
  players[0]!.tell({ loaded: false })
  playSent()
  vi.advanceTimersByTime(3000)
  players[0]!.tell({ loaded: true })
  expect(log).toEqual([])
  // Giving up also takes the listener away; otherwise each slow sound would leave one behind.
  expect(players[0]!.listeners.size).toBe(0)
})
