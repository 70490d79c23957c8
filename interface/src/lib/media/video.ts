/*
 * Reads a film's size and length and draws a poster from its beginning, through a video element
 * that is never put on the page. Both exported functions go through `withFilm`, which loads the
 * film, lets the callback work and lets go of the film again. Any failure inside becomes null
 * there, so callers get null or zeros instead of an exception.
 */
import type { VideoToSend } from '@/lib/messenger/records/outgoing'
import { later } from '@/lib/timers'

/**
 * For each event by itself: a poster waits for two, the loading and the seeking.
 */
const WAIT_MS = 5000
const POSTER_AT_S = 1
const POSTER_SIDE = 1280
const POSTER_QUALITY = 0.7
const POSTER_BYTES = 2 ** 20

type VideoPoster = NonNullable<VideoToSend['poster']> & { size: number; file: Blob }

/** Fails on an error and when the film takes too long. */
function event(film: HTMLVideoElement, name: string) {
  return new Promise<void>((done, refuse) => {
    const over = new AbortController()
    const stopWaiting = later(WAIT_MS, () => end(refuse))
    // Whichever comes first, the event, an error or the timeout, takes away the other two.
    function end(tell: () => void) {
      over.abort()
      stopWaiting()
      tell()
    }
    film.addEventListener(name, () => end(done), { signal: over.signal })
    film.addEventListener('error', () => end(refuse), { signal: over.signal })
  })
}

/** Opens a film as far as `use` needs it. The answer is null when that fails. */
async function withFilm<T>(address: string, use: (film: HTMLVideoElement) => Promise<T>): Promise<T | null> {
  const film = document.createElement('video')
  Object.assign(film, { muted: true, playsInline: true, preload: 'metadata', crossOrigin: 'anonymous' })
  try {
    // Listens before the address is set, so that the event can't be missed.
    const known = event(film, 'loadedmetadata')
    film.src = address
    await known
    return await use(film)
  } catch {
    return null
  } finally {
    // Without its source, `load` resets the element, which then lets go of the film.
    film.removeAttribute('src')
    film.load()
  }
}

const toJpeg = (canvas: HTMLCanvasElement) =>
  new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', POSTER_QUALITY))

/** A picture from a film's beginning; null when there is none to be had. */
export async function videoPoster(address: string, file?: Blob): Promise<VideoPoster | null> {
  const local = file && URL.createObjectURL(file)
  const poster = await withFilm(local ?? address, async film => {
    const { videoWidth, videoHeight, duration } = film
    const sought = event(film, 'seeked')
    // A film of 10 s is shown at 1 s, one of 1.2 s at 0.6 s. A length that is NaN or 0 leads to
    // the very start.
    film.currentTime = duration > 0 ? Math.min(POSTER_AT_S, duration / 2) : 0
    await sought
    if (!videoWidth || !videoHeight) return null
    // Never enlarges: 1920 × 1080 becomes 1280 × 720, while 640 × 360 stays.
    const scale = Math.min(1, POSTER_SIDE / Math.max(videoWidth, videoHeight))
    const width = Math.round(videoWidth * scale)
    const height = Math.round(videoHeight * scale)
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    canvas.getContext('2d')!.drawImage(film, 0, 0, width, height)
    const blob = await toJpeg(canvas)
    // A poster above 1 MiB is given up, not drawn again at a lower quality.
    if (!blob?.size || blob.size > POSTER_BYTES) return null
    return { uri: URL.createObjectURL(blob), width, height, size: blob.size, file: blob }
  })
  if (local) URL.revokeObjectURL(local)
  return poster
}

/** What a film says of itself; zeros where it says nothing. */
export async function measureVideo(address: string) {
  const found = await withFilm(address, async ({ videoWidth: width, videoHeight: height, duration }) => ({
    width,
    height,
    durationMs: Number.isFinite(duration) ? Math.round(duration * 1000) : 0,
  }))
  return found ?? { width: 0, height: 0, durationMs: 0 }
}
