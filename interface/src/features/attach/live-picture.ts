/*
 * Opens the device's camera and makes shots of its stream. `useCamera` holds the stream that a
 * video element shows; `takePhoto` copies the current frame of that element, and `startFilm`
 * records the stream itself. Both hand over a `Shot` with a file, or null when nothing came of it.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { setRecordingAudio } from '@/lib/audio/focus'
import type { Shot } from '@/lib/media/camera-asked'
import { later } from '@/lib/timers'
import { whileOpened } from '@/lib/while-opened'

const FILM_TYPES = ['video/mp4', 'video/webm']
const PHOTO_QUALITY = 0.92

const wishes = { facingMode: 'environment', width: { ideal: 1920 }, height: { ideal: 1080 } }

const isDenied = (error: unknown) => error instanceof DOMException && error.name === 'NotAllowedError'

/** With sound where there is a microphone. */
async function openCamera(sound: boolean): Promise<MediaStream> {
  const { mediaDevices } = navigator
  if (sound) {
    try {
      // One request for both fails as a whole, for instance when only the microphone is denied.
      // The second request below asks for the picture alone, and its failure reaches the caller.
      return await mediaDevices.getUserMedia({ video: wishes, audio: true })
    } catch {
      // Films can do without.
    }
  }
  return mediaDevices.getUserMedia({ video: wishes })
}

function stop(stream: MediaStream) {
  for (const track of stream.getTracks()) track.stop()
}

/** The camera's picture for as long as `on`; null until it comes. */
export function useCamera(on: boolean, sound: boolean, onFail: (denied: boolean) => void) {
  const [live, show] = useState<MediaStream | null>(null)
  // An effect event, so a new `onFail` at each drawing doesn't open the camera again. As `onended`
  // it gets an event instead of an error, which counts as not denied.
  const fail = useEffectEvent((error: unknown) => onFail(isDenied(error)))
  useEffect(() => {
    if (!on) return
    const use = (stream: MediaStream) => {
      // Unplugged, or taken by the system.
      for (const track of stream.getVideoTracks()) track.onended = fail
      show(stream)
    }
    const close = whileOpened(openCamera(sound), stop, use, fail)
    return () => {
      close()
      show(null)
    }
  }, [on, sound])
  return live
}

export async function takePhoto(view: HTMLVideoElement): Promise<Shot | null> {
  const { videoWidth: width, videoHeight: height } = view
  // Both are 0 until the video has its first data.
  if (!width || !height) return null
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')!.drawImage(view, 0, 0)
  const photo = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', PHOTO_QUALITY))
  return photo && { file: new File([photo], 'photo.jpg', { type: 'image/jpeg' }) }
}

/** Records until the answer is called, or the film has its full length. */
export function startFilm(stream: MediaStream, longestMs: number, onFilm: (shot: Shot | null) => void) {
  // Undefined when neither type is supported; the browser then picks one, so the file's type is
  // read from the recorder afterwards.
  const mimeType = FILM_TYPES.find(type => MediaRecorder.isTypeSupported(type))
  const recorder = new MediaRecorder(stream, { mimeType })
  const pieces: Blob[] = []
  const startedAt = performance.now()
  recorder.ondataavailable = ({ data }) => pieces.push(data)
  recorder.onstop = () => {
    setRecordingAudio('note', false)
    const durationMs = Math.round(performance.now() - startedAt)
    // 'video/webm;codecs=vp8' becomes 'video/webm', and the name 'video.webm'.
    const type = recorder.mimeType.split(';')[0]!
    const film = new File(pieces, `video.${type.split('/')[1]}`, { type })
    onFilm(film.size ? { file: film, durationMs } : null)
  }
  recorder.start(1000)
  setRecordingAudio('note', true)
  // Called by hand or by the timer, whichever is first; a second call does nothing. The film comes
  // later, from `onstop`, after the last piece.
  const end = () => {
    stopWaiting()
    if (recorder.state !== 'inactive') recorder.stop()
  }
  const stopWaiting = later(longestMs, end)
  return end
}
