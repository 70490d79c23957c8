/*
 * Shows voices, songs and video notes as message bubbles, with the playback bar above them. Each
 * entry of `samples` is drawn twice, once as received and once as one's own. Pressing play in a
 * bubble hands its item to the shared `toggle`, so the bubbles have no playing state here. A
 * freshly recorded note goes through the same `Sample` as the fixed ones.
 */
import { useState } from 'react'
import tea from '@/../assets/demo/tea.mp4'
import chime from '@/../assets/sounds/in-chime.mp3'
import { PlaybackBar } from '@/features/playback/entry'
import { toggle } from '@/features/playback/player'
import type { PlaybackItem } from '@/features/playback/playing'
import { type NoteClip, NoteRecorder } from '@/features/recording/NoteRecorder'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Bubble } from '@/ui/message/Bubble'
import css from './bubbles.module.css'
import { Lane } from './parts/Lane'
import { messageOf } from './parts/messages'

export const title = 'Voices, songs and video notes'

const voice: Attachment = { kind: 'audio', url: chime, mime: 'audio/mpeg', durationMs: 1500 }
const song: Attachment = {
  kind: 'file',
  url: chime,
  mime: 'audio/mpeg',
  name: 'Evening.mp3',
  size: 7_800_000,
}
const note: Attachment = { kind: 'video', url: tea, mime: 'video/mp4', name: 'velmo-video-note.mp4' }

/**
 * Each entry holds the kind for the player, the attachment, and optional message fields that put
 * the bubble into another state, such as a pending upload at 0.4.
 */
const samples: Record<string, [PlaybackItem['kind'], Attachment, Partial<MessageView>?]> = {
  'a voice': ['voice', voice],
  'a voice on its way': ['voice', voice, { status: 'pending' }],
  'an empty voice': ['voice', { ...voice, durationMs: 9000, size: 900 }],
  'a song': ['music', song],
  'a song on its way': ['music', song, { status: 'pending', uploadProgress: 0.4 }],
  'a note': ['note', { ...note, durationMs: 6000 }],
  'a note on its way': ['note', note, { status: 'pending', uploadProgress: 0.4 }],
}

const nothing = () => {}

/** Records a note, and shows it as it would arrive. */
function OwnNote() {
  // The recorder is mounted only while this is true, so each recording begins with a new instance.
  const [open, show] = useState(false)
  const [clip, take] = useState<NoteClip>()
  // Serves both ways out of the recorder. Closing calls it without a clip, and then the note
  // recorded earlier stays on the page.
  const done = (made?: NoteClip) => {
    show(false)
    if (made) take(made)
  }
  return (
    <>
      <PrimaryButton label="Record a video note" onPress={() => show(true)} />
      {open && <NoteRecorder onClose={() => done()} onDone={done} />}
      {clip && <Sample name="my own note" kind="note" file={{ ...note, url: clip.uri, ...clip }} mine />}
    </>
  )
}

type SampleProps = {
  name: string
  kind: PlaybackItem['kind']
  file: Attachment
  more?: Partial<MessageView>
  mine: boolean
}

/**
 * In the message `mine` is spread after `more`, so an entry's extra fields can't change the side
 * that the bubble is on.
 */
function Sample({ name, kind, file, more, mine }: SampleProps) {
  // The message and the playback item share this id. The side is part of it, so "a voice true" and
  // "a voice false" count as two items although they play the same file.
  const id = `${name} ${mine}`
  const { url, mime, durationMs } = file
  const item = { id, kind, url, mime, durationMs, conversationId: 'sample', title: name }
  return (
    <Bubble
      conversationId="sample"
      message={messageOf(id, { attachments: [file], ...more, mine })}
      tailed
      onReact={nothing}
      onLink={nothing}
      onCancelUpload={nothing}
      onSaveFile={nothing}
      onPlay={() => toggle(item)}
    />
  )
}

export default function Playing() {
  return (
    <>
      <PlaybackBar />
      <Lane className={css.lane}>
        <OwnNote />
        {Object.entries(samples).flatMap(([name, [kind, file, more]]) =>
          [false, true].map(mine => <Sample key={`${name} ${mine}`} {...{ name, kind, file, more, mine }} />),
        )}
      </Lane>
    </>
  )
}
