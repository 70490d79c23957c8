/*
 * Registers films and GIFs as a part of the chat: how each kind of message is drawn, and the
 * player that lies over the chat. The bubbles put the film into the chat's store, and `Over` reads
 * that same store. So the player doesn't depend on the bubble that opened it staying mounted.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'
import { useCloseWhenGone } from '@/ui/chat/useCloseWhenGone'
import { videoSize } from '@/ui/message/bubble-sizes'
import { FileName } from '@/ui/message/FileBubble'
import type { MediaProps } from '@/ui/message/kinds'
import { filmIn } from './film-now'
import { GifBubble } from './GifBubble'
import { OpenFilm } from './OpenFilm'
import { VideoBubble } from './VideoBubble'

const sharedOf = ({ message, first, onCancelUpload, onSaveFile, onShowInChat }: MediaProps) => ({
  video: first,
  message,
  // One that still waits for its turn has none.
  progress: message.uploadProgress ?? (message.status === 'pending' ? 0 : undefined),
  onCancel: onCancelUpload,
  onSave: onSaveFile,
  onShowInChat,
})

const Video = (props: MediaProps) => (
  <VideoBubble {...sharedOf(props)} size={videoSize(props.first, false, props.sizes)} />
)

/** Sent as a file, it keeps its name. */
function VideoFile(props: MediaProps) {
  const { chat } = useI18n().text
  const { bytes } = useFormat()
  const { first, sizes } = props
  // A size that is absent or 0 is left out, with its dot.
  const weight = first.size ? ` · ${bytes(first.size)}` : ''
  return (
    <div style={{ width: sizes.content, maxWidth: '100%' }}>
      <VideoBubble {...sharedOf(props)} size={videoSize(first, false, { ...sizes, media: undefined })} />
      <FileName name={`${first.name ?? chat.fileTitle}${weight}`} />
    </div>
  )
}

function Gif(props: MediaProps) {
  // A GIF isn't opened, saved or looked up from its bubble, so these are taken out before the rest
  // is spread.
  const { message: _, onSave: __, onShowInChat: ___, ...shared } = sharedOf(props)
  const { id, createdAt } = props.message
  return <GifBubble {...shared} {...{ id, createdAt }} size={videoSize(props.first, true, props.sizes)} />
}

function Over() {
  const body = useBody()
  const film = filmIn(body)
  // Once the film's message is gone from the chat, the store is emptied and the player closes.
  useCloseWhenGone([useStore(film)?.message], () => film.set(null))
  return <OpenFilm now={film} locked={body.use(now => now.guarded)} />
}

export const part = chatPart({
  // Gives the media of this chat their `onShowInChat`, which takes a message's id.
  actions: body => ({ onShowInChat: id => body.showMessage(id) }),
  kinds: { video: Video, videoFile: VideoFile, gif: Gif },
  Over,
})
