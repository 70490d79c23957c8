import { voiceEndedEmpty, voicePlayedEmpty } from '@/lib/audio/empty'
import { playbackOwner, recordingAudioBusy, setPlaybackAudio } from '@/lib/audio/focus'
import { type AudioPlayer, type AudioStatus, createPlayer, soundAlone } from '@/lib/audio/player'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { sameFields } from '@/lib/messenger/same-fields'
import { createAlarms } from '@/lib/timers'
import { heldCalls } from '@/providers/messenger/held-calls'
import { addressOf } from './address'
import { filmElement } from './film'
import { type PlaybackItem, playback, playbackClock, unplayable } from './playing'

// Voices, songs and notes play through one player, so that never two of them sound.

const RATES = [1, 1.5, 2]
/** The second click of a double one would stop what the first has started. */
const DOUBLE_PRESS_MS = 1000
/** Later, a press on what still loads calls it off. */
const IMPATIENT_MS = 2500
const LOAD_MS = 20_000

const media = {
  sound: { owner: playbackOwner('voice'), rate: 0, make: () => createPlayer(null) },
  note: { owner: playbackOwner('note'), rate: 0, make: () => createPlayer(null, filmElement()) },
}
type Medium = keyof typeof media

const players: { [Each in Medium]?: AudioPlayer } = {}

let item: PlaybackItem | null = null
let queue: readonly PlaybackItem[] = []
/** The chat in front, by `placeKey`. */
let inFront: string | null = null
let wanted = false
let failed = false
let sounds = false
let pressedAt = Number.NEGATIVE_INFINITY
/** Null once what was heard no longer tells how long it is. */
let beganAt: number | null = null
/** The note that has been given a fresh link already. */
let retried: string | null = null
/** Its address is still being found. */
let opening: AbortController | null = null
const alarms = createAlarms()
/** While something sounds. */
let endTurn: (() => void) | null = null

const mediumOf = ({ kind }: PlaybackItem): Medium => (kind === 'note' ? 'note' : 'sound')
const rateOf = (medium: Medium) => RATES[media[medium].rate]!

function playerOf(medium: Medium): AudioPlayer {
  const known = players[medium]
  if (known) return known
  const player = media[medium].make()
  player.watch(status => {
    if (item && mediumOf(item) === medium) hear(item, status)
  })
  players[medium] = player
  return player
}

function tell() {
  const loading = item !== null && wanted && !sounds && !failed
  const rate = item ? rateOf(mediumOf(item)) : 1
  const next = { current: item, playing: sounds, loading, rate }
  if (!sameFields(next, playback.get())) playback.set(next)
  for (const medium of ['sound', 'note'] as const) {
    const plays = item !== null && mediumOf(item) === medium && (sounds || loading)
    setPlaybackAudio(media[medium].owner, plays)
  }
  takeTurn(sounds || loading)
  if (loading) alarms.set('load', LOAD_MS, () => fail())
  else alarms.stop('load')
}

/** Another tab that begins to play stops this one where it is. */
function takeTurn(on: boolean) {
  if (on) endTurn ??= soundAlone(pause)
  else {
    endTurn?.()
    endTurn = null
  }
}

function hear(now: PlaybackItem, status: AudioStatus) {
  const { position, duration, playing, paused, loaded, finished } = status
  if (opening) return
  if (finished) return end(now)
  if (status.failed) return fail(true)
  if (loaded) failed = false
  if (now.kind === 'voice' && loaded && voicePlayedEmpty(duration, now.durationMs)) {
    markUnplayable(now.id)
    return stop()
  }
  // The system's own keys pause and play too.
  if (playing) wanted = true
  else if (paused && sounds) wanted = false
  sounds = playing
  // What a browser has recorded may not know its own length.
  const clock = { position, duration: duration || (now.durationMs ?? 0) / 1000 }
  if (!sameFields(clock, playbackClock.get())) playbackClock.set(clock)
  tell()
}

function markUnplayable(id: string, is = true) {
  const ids = new Set(unplayable.get())
  if (is) ids.add(id)
  else ids.delete(id)
  unplayable.set(ids)
}

/** `refused`: its link has run out, or its file is gone from the disk. What only hangs would hang again. */
function fail(refused = false): void {
  if (!item) return
  const mayRetry = item.kind === 'note' || refused
  if (mayRetry && retried !== item.id) {
    retried = item.id
    start(item, true)
  } else if (item.kind !== 'note') {
    failed = true
    wanted = false
    sounds = false
    playerOf('sound').pause()
    tell()
  } else {
    markUnplayable(item.id)
    stop()
  }
}

async function play(player: AudioPlayer) {
  const asked = item
  const began = await player.play()
  // The browser wants a click first.
  if (!began && item === asked && !opening && player.status().paused) {
    wanted = false
    tell()
  }
}

function start(next: PlaybackItem, again = false): void {
  opening?.abort()
  const medium = mediumOf(next)
  if (item && mediumOf(item) !== medium) playerOf(mediumOf(item)).replace(null)
  const player = playerOf(medium)
  player.setRate(rateOf(medium))
  item = next
  wanted = true
  failed = false
  sounds = false
  pressedAt = performance.now()
  playbackClock.set({ position: 0, duration: 0 })

  const open = (address: string | null): void => {
    opening = null
    if (address === null) {
      fail()
      return
    }
    beganAt = performance.now()
    alarms.stop('load')
    player.replace(address)
    releaseCopy(address)
    if (wanted) void play(player)
    tell()
  }
  const looking = new AbortController()
  opening = looking
  const address = addressOf(next, again, looking.signal)
  if (typeof address === 'string') {
    open(address)
    return
  }
  player.replace(null)
  tell()
  void address.then(found => {
    if (!looking.signal.aborted) open(found)
    else if (found?.startsWith('blob:')) URL.revokeObjectURL(found)
  })
}

/** Of a song in memory, which may be large. */
let copy: string | null = null
function releaseCopy(next: string | null) {
  if (copy && copy !== next) URL.revokeObjectURL(copy)
  copy = item?.kind === 'music' && next?.startsWith('blob:') && next !== item.url ? next : null
}

function end(ended: PlaybackItem) {
  const heard = beganAt === null ? Number.NaN : (performance.now() - beganAt) * rateOf(mediumOf(ended))
  if (ended.kind === 'voice' && voiceEndedEmpty(heard, ended.durationMs)) markUnplayable(ended.id)
  const next = recordingAudioBusy() ? undefined : following(ended)
  if (next) start(next)
  else stop()
}

/** While one reads elsewhere voices go on, but no film begins. */
function following(ended: PlaybackItem) {
  const at = queue.findIndex(({ id }) => id === ended.id)
  const later = at < 0 ? [] : queue.slice(at + 1).filter(({ id }) => !unplayable.get().has(id))
  if (inFront === placeKey(ended)) return later[0]
  return ended.kind === 'note' ? undefined : later.find(({ kind }) => kind === 'voice')
}

function resume() {
  if (!item) return
  wanted = true
  pressedAt = performance.now()
  beganAt = null
  if (!opening) void play(playerOf(mediumOf(item)))
  tell()
}

function pause() {
  if (!item) return
  wanted = false
  sounds = false
  playerOf(mediumOf(item)).pause()
  tell()
}

/** Plays, pauses or resumes a message; `next`: what follows it, with the message itself. */
export function toggle(next: PlaybackItem, following: readonly PlaybackItem[] = [next]) {
  queue = following
  if (item?.id !== next.id || failed) {
    const again = item?.id === next.id && next.kind !== 'voice'
    retried = null
    if (unplayable.get().has(next.id)) markUnplayable(next.id, false)
    return start(next, again)
  }
  const since = performance.now() - pressedAt
  if (since < DOUBLE_PRESS_MS) return
  if (sounds) return pause()
  if (!wanted) resume()
  else if (since >= IMPATIENT_MS) pause()
}

export function stop() {
  opening?.abort()
  opening = null
  const left = item
  item = null
  wanted = false
  failed = false
  sounds = false
  if (left) players[mediumOf(left)]?.replace(null)
  releaseCopy(null)
  playbackClock.set({ position: 0, duration: 0 })
  tell()
}

export function seek(seconds: number) {
  if (!item || opening) return
  beganAt = null
  const position = Math.max(0, seconds)
  playerOf(mediumOf(item)).seek(position)
  playbackClock.set({ ...playbackClock.get(), position })
}

export function cycleRate() {
  if (!item) return
  const medium = mediumOf(item)
  media[medium].rate = (media[medium].rate + 1) % RATES.length
  beganAt = null
  playerOf(medium).setRate(rateOf(medium))
  tell()
}

/** What its chat has after it by now. */
export function follow(next: readonly PlaybackItem[]) {
  queue = next
}

export const placeKey = ({ conversationId, where }: Pick<PlaybackItem, 'conversationId' | 'where'>) =>
  `${conversationId}|${where ?? ''}`

/** Says which chat the person looks at. */
export function lookAt(place: string): () => void {
  inFront = place
  return () => {
    if (inFront === place) inFront = null
  }
}

onAccountLeft(stop)
heldCalls.subscribe(() => {
  if (heldCalls.get().length) stop()
})
