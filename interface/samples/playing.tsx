import tea from '@/../assets/demo/tea.mp4'
import chime from '@/../assets/sounds/in-chime.mp3'
import { PlaybackBar } from '@/features/playback/entry'
import { toggle } from '@/features/playback/player'
import type { PlaybackItem } from '@/features/playback/playing'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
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

export default function Playing() {
  return (
    <>
      <PlaybackBar />
      <Lane className={css.lane}>
        {Object.entries(samples).flatMap(([name, [kind, file, more]]) =>
          [false, true].map(mine => {
            const id = `${name} ${mine}`
            const { url, mime, durationMs } = file
            const item = { id, kind, url, mime, durationMs, conversationId: 'sample', title: name }
            return (
              <Bubble
                key={id}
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
          }),
        )}
      </Lane>
    </>
  )
}
