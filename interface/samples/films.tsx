/*
 * Records a short clip in the browser and shows it in chat bubbles as a film, a file, an upload
 * under way and five small GIFs. Only a spinner is drawn until the clip has its object URL. Apart
 * from that, one row acts as if a voice recording were running, and another opens the viewer on an
 * address that can't be played.
 */
import { useEffect, useState } from 'react'
import { VideoViewer } from '@/features/films/entry'
import { setRecordingAudio } from '@/lib/audio/focus'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { later, pause } from '@/lib/timers'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { Spinner } from '@/ui/kit/Spinner'
import { Bubble } from '@/ui/message/Bubble'
import css from './panel.module.css'
import { messageOf } from './parts/messages'

export const title = 'Films and GIFs'

/** Counts its tenths of a second, with a hum. */
async function record(seconds: number): Promise<string> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 480, height: 270 })
  const context = canvas.getContext('2d')!
  const audio = new AudioContext()
  // The oscillator is connected to the stream's destination and not to the speakers, so the hum
  // ends up in the clip but isn't heard while it is made.
  const hum = audio.createOscillator()
  const out = audio.createMediaStreamDestination()
  hum.connect(out)
  hum.start()
  const stream = new MediaStream([...canvas.captureStream(20).getTracks(), ...out.stream.getTracks()])
  const recorder = new MediaRecorder(stream, { mimeType: 'video/webm;codecs=vp8,opus' })
  const parts: Blob[] = []
  recorder.ondataavailable = ({ data }) => parts.push(data)
  recorder.start()
  // Ten pictures a second: record(3) draws the numbers 0 to 29. The hue moves by 12 degrees each
  // time and reaches 29 * 12 = 348, so no colour repeats. The loop takes a little over three
  // seconds, as drawing adds to the pauses.
  for (let n = 0; n < seconds * 10; n++) {
    context.fillStyle = `hsl(${n * 12} 70% 45%)`
    context.fillRect(0, 0, 480, 270)
    context.fillStyle = '#fff'
    context.font = 'bold 120px sans-serif'
    context.fillText(String(n), 170, 170)
    await pause(100)
  }
  // The handler is set before stop is called, so the event can't be missed. The recorder hands
  // over its last data before it fires stop, so parts is complete once this resolves; building the
  // blob earlier would lose the clip.
  const ended = new Promise(done => {
    recorder.onstop = done
  })
  recorder.stop()
  await ended
  void audio.close()
  return URL.createObjectURL(new Blob(parts, { type: 'video/webm' }))
}

const nothing = () => {}

export default function FilmSamples() {
  const [url, setUrl] = useState<string | null>(null)
  const [recording, setRecording] = useState(false)
  const [film, open] = useState<{ uri: string } | null>(null)
  useEffect(() => {
    void record(3).then(setUrl)
  }, [])
  useEffect(() => {
    // The timer only sets recording to false; the cleanup then gives the audio back. It also runs
    // on unmount, where it calls off the timer too, so each true is followed by a false.
    if (!recording) return
    setRecordingAudio('voice', true)
    const stop = later(3000, () => setRecording(false))
    return () => {
      stop()
      setRecordingAudio('voice', false)
    }
  }, [recording])
  // Has to stay below the hooks, as React needs the same hooks in the same order on each render.
  if (!url) return <Spinner />
  // part replaces single fields of the attachment, and more those of the message. The url is never
  // replaced, so the file that is called mp4 and claims 1,234,567 bytes still points to the
  // recorded webm.
  const show = (id: string, part: Partial<Attachment>, more: Partial<MessageView> = {}) => {
    const attachment: Attachment = {
      kind: 'video',
      url,
      mime: 'video/webm',
      width: 480,
      height: 270,
      ...part,
    }
    return (
      <Bubble
        key={id}
        conversationId="c"
        message={messageOf(id, { body: '', attachment, ...more })}
        onReact={nothing}
        onLink={nothing}
        onSaveFile={nothing}
      />
    )
  }
  return (
    <div className={css.column}>
      <ListGroup>
        <ListRow title="Record for 3 seconds" onPress={() => setRecording(true)} />
        <ListRow title="A film that can’t be played" onPress={() => open({ uri: 'blob:gone' })} />
      </ListGroup>
      {show('film', { durationMs: 3000 })}
      {show('file', { kind: 'file', name: 'The bridge in autumn.mp4', mime: 'video/mp4', size: 1_234_567 })}
      {show('sending', {}, { uploadProgress: 0.4, status: 'pending', mine: true })}
      <div style={{ zoom: 0.4 }}>
        {[1, 2, 3, 4, 5].map(n =>
          show(`gif-${n}`, { name: 'velmo-gif.mp4' }, { createdAt: `2025-03-07T09:0${n}:00.000Z` }),
        )}
      </div>
      <VideoViewer film={film} onClose={() => open(null)} />
    </div>
  )
}
