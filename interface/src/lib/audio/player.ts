export type AudioStatus = {
  loaded: boolean
  playing: boolean
  /** True only when it is told that the sound has come to its end. */
  finished: boolean
  failed: boolean
  /** Somebody has paused it, which may be the system's own keys. */
  paused: boolean
  /** In seconds; the duration is 0 until it is known. */
  position: number
  duration: number
}

export type AudioPlayer = {
  status(): AudioStatus
  watch(listener: (status: AudioStatus) => void): () => void
  /** False when the browser refuses, as it does before the person's first click. */
  play(): Promise<boolean>
  pause(): void
  seek(seconds: number): void
  setRate(rate: number): void
  /** Another sound in place of this one; null: none. */
  replace(source: string | null): void
  /** Silent for good, and its memory is free. */
  release(): void
}

const EVENTS = ['loadeddata', 'durationchange', 'playing', 'pause', 'waiting', 'timeupdate', 'ended', 'error']

/** The one way to play a sound, or a film in its element. Ask `focus` before, and tell it while it plays. */
export function createPlayer(source: string | null, audio: HTMLMediaElement = new Audio()): AudioPlayer {
  audio.preload = 'auto'
  const listeners = new Set<(status: AudioStatus) => void>()
  const statusAt = (event?: string): AudioStatus => ({
    loaded: audio.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA,
    playing: !audio.paused && !audio.ended && audio.readyState >= HTMLMediaElement.HAVE_FUTURE_DATA,
    finished: event === 'ended',
    failed: audio.error !== null,
    paused: audio.paused && !audio.ended,
    position: audio.currentTime,
    duration: Number.isFinite(audio.duration) ? audio.duration : 0,
  })
  const tell = ({ type }: Event) => {
    for (const listener of [...listeners]) listener(statusAt(type))
  }
  for (const event of EVENTS) audio.addEventListener(event, tell)

  function replace(next: string | null) {
    if (next !== null) audio.src = next
    else {
      audio.pause()
      audio.removeAttribute('src')
      audio.load()
    }
  }
  if (source !== null) replace(source)

  return {
    status: () => statusAt(),
    watch(listener) {
      const own = (status: AudioStatus) => listener(status)
      listeners.add(own)
      return () => void listeners.delete(own)
    },
    play: () =>
      audio.play().then(
        () => true,
        () => false,
      ),
    pause: () => audio.pause(),
    seek(seconds) {
      // Even a seek to where it is holds up the sound.
      if (audio.currentTime !== seconds) audio.currentTime = seconds
    },
    setRate(rate) {
      audio.playbackRate = rate
      // What is loaded next begins with this one.
      audio.defaultPlaybackRate = rate
    },
    replace,
    release() {
      listeners.clear()
      replace(null)
    },
  }
}

const LOCK = 'velmo.sound'

/** Of all pages of this browser only the latest sounds: `silence` runs once another one begins. The answer ends it. */
export function soundAlone(silence: () => void): () => void {
  let end = () => {}
  const ended = new Promise<void>(done => {
    end = done
  })
  globalThis.navigator?.locks
    ?.request(LOCK, { steal: true }, () => ended)
    .catch(({ name }) => name === 'AbortError' && silence())
  return end
}
