// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { AudioPlayer, AudioStatus } from '@/lib/audio/player'
import type { PlaybackItem } from './playing'

const still: AudioStatus = {
  loaded: false,
  playing: false,
  finished: false,
  failed: false,
  paused: false,
  position: 0,
  duration: 0,
}

/** What the one player is told to do; `hear` is what it answers. */
const log: string[] = []
/**
 * Set by `replace`, so a test can call it only after an item has been opened.
 */
let hear: (status: Partial<AudioStatus>) => void

vi.mock('@/lib/audio/player', () => ({
  soundAlone: () => () => {},
  createPlayer: (): AudioPlayer => {
    let tell = (_: AudioStatus) => {}
    return {
      status: () => still,
      watch(listener) {
        tell = listener
        return () => {}
      },
      // `push` returns the new length, so this logs the call and also answers that playing began.
      play: async () => log.push('play') > 0,
      pause: () => void log.push('pause'),
      seek: () => {},
      setRate: () => {},
      replace(source) {
        // Each report starts from `still` with `loaded` set, so nothing carries over from the one
        // before.
        hear = status => tell({ ...still, loaded: true, ...status })
        if (source) log.push(source)
      },
      release() {},
    }
  },
}))
vi.mock('@/lib/backend/files', () => ({
  // With no live link, `addressOf` falls back to the item's own url; a retry shows in the log by
  // its "?fresh".
  liveFileUrl: async () => null,
  refreshFileUrl: async (url: string) => `${url}?fresh`,
  objectFileUrl: async () => null,
}))

const item = (id: string, kind: PlaybackItem['kind'] = 'voice', durationMs = 4000): PlaybackItem => ({
  id,
  kind,
  url: `https://files/${id}`,
  conversationId: 'chat',
  title: id,
  durationMs,
})

async function open() {
  const { playback, unplayable } = await import('./playing')
  const now = () => {
    const { current, playing, loading } = playback.get()
    return current && `${current.id} ${playing ? 'plays' : loading ? 'loads' : 'rests'}`
  }
  // Imported after the modules were reset, so the player and the stores read here belong to the
  // same fresh set.
  return { ...(await import('./player')), now, unplayable }
}

beforeEach(() => {
  // The item, the queue, the rates and the unplayable ids live in the modules and would leak into
  // the next test.
  vi.resetModules()
  vi.useFakeTimers()
  log.length = 0
})

test('a press plays, pauses and resumes, and the second of two quick ones does nothing', async () => {
  const { toggle, now } = await open()
  toggle(item('a'))
  toggle(item('a'))
  expect(now()).toBe('a loads')
  hear({ playing: true })
  expect(now()).toBe('a plays')
  // Beyond the 1000 ms in which a second press is ignored.
  vi.advanceTimersByTime(1500)
  toggle(item('a'))
  expect(now()).toBe('a rests')
  toggle(item('a'))
  expect(now()).toBe('a loads')
  // The address stands there once: resuming plays what is already loaded.
  expect(log).toEqual(['https://files/a', 'play', 'pause', 'play'])
})

test('a clock that is set back keeps nobody from pausing, and spoils no voice', async () => {
  const { toggle, now, unplayable } = await open()
  const heard = item('a')
  toggle(heard)
  hear({ playing: true })
  vi.advanceTimersByTime(1500)
  // Only the wall clock moves; the player measures presses with `performance.now()`.
  vi.setSystemTime(Date.now() - 3_600_000)
  toggle(heard)
  expect(now()).toBe('a rests')
  vi.advanceTimersByTime(1500)
  // Resuming sets `beganAt` to null, so the end that follows has no heard length to judge by.
  toggle(heard)
  hear({ playing: true })
  vi.advanceTimersByTime(2500)
  vi.setSystemTime(Date.now() - 3_600_000)
  hear({ finished: true })
  expect(unplayable.get().size).toBe(0)
})

test('what never sounds gives up after 20 s, and loads anew at the next press', async () => {
  const { toggle, now } = await open()
  toggle(item('a'))
  // A voice that merely hangs isn't retried: it stays current but marked as failed, which makes
  // the next press start it over.
  vi.advanceTimersByTime(20_000)
  expect(now()).toBe('a rests')
  toggle(item('a'))
  expect(now()).toBe('a loads')
  expect(log.filter(done => done === 'https://files/a')).toHaveLength(2)
})

test('away from their chat voices go on, and no film begins', async () => {
  const { toggle, lookAt, placeKey, now } = await open()
  const all = [item('a'), item('film', 'note'), item('b')]
  const next = () => {
    toggle(all[0]!, all)
    // As long as the declared length, so the voice doesn't end as an empty one.
    vi.advanceTimersByTime(4000)
    hear({ finished: true })
    return now()
  }
  // No chat is in front yet, so the note is passed over for the next voice.
  expect(next()).toBe('b loads')
  lookAt(placeKey(all[0]!))
  expect(next()).toBe('film loads')
})

// What counts is the time heard times the rate: 1000 ms at double speed make up the full 2000,
// while 300 of 5000 don't.
test.each([
  ['at double speed a good voice', 2000, 1000, 2, false],
  ['one that ends at once', 5000, 300, 1, true],
  ['a very short one', 1500, 300, 1, false],
])('%s counts as empty: %5$s', async (_, durationMs, heardMs, rate, empty) => {
  const { toggle, cycleRate, stop, unplayable } = await open()
  // `cycleRate` does nothing without an item. Two steps lead from 1 over 1.5 to 2, and the rate
  // outlasts `stop`.
  toggle(item('other'))
  if (rate === 2) {
    cycleRate()
    cycleRate()
  }
  stop()
  toggle(item('a', 'voice', durationMs))
  vi.advanceTimersByTime(heardMs)
  hear({ finished: true })
  expect(unplayable.get().has('a')).toBe(empty)
})

test('a note that fails gets one fresh link', async () => {
  const { toggle, now, unplayable } = await open()
  toggle(item('film', 'note'))
  // A note's address comes by a promise, which has to settle before the player gets it.
  await vi.advanceTimersByTimeAsync(0)
  hear({ failed: true })
  await vi.advanceTimersByTimeAsync(0)
  expect(log).toEqual(['https://files/film', 'play', 'https://files/film?fresh', 'play'])
  // The one retry for this id is used up, so the note is marked unplayable and the player stops.
  hear({ failed: true })
  expect([now(), unplayable.get().has('film')]).toEqual([null, true])
})
