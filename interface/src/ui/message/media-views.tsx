import type { ReactNode } from 'react'
import type { UiDictionary } from '@/i18n/dictionary'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { attachmentsOf, photosOf } from '@/lib/media-kinds/photos'
import type { Attachment } from '@/lib/messenger/records/message'
import measures from '@/ui/chat/metrics.module.css'
import { Pressable } from '@/ui/kit/Pressable'
import type { MediaKind } from './bubble-kind'
import { type BubbleSizes, noteSide, photoSize, videoSize } from './bubble-sizes'
import { FileBubble, FileName } from './FileBubble'
import { kinds, type MediaProps } from './kinds'
import { LaterTile } from './LaterTile'
import css from './media.module.css'
import { PendingVeil, PhotoAlbum, photoMark } from './PhotoAlbum'
import { PhotoImage } from './PhotoImage'

type View = (props: MediaProps & { text: UiDictionary }) => ReactNode

/** Reaches to the bubble's edges. */
const Frame = ({ top, children }: { top: boolean; children: ReactNode }) => (
  <div className={`${measures.media} ${css.frame} ${top ? measures.mediaTop : ''}`}>{children}</div>
)

const Photo: View = ({ message, first, text, sizes, top, onOpenPhoto }) => {
  const { path, url, previewPath, previewUrl } = first
  return (
    <Frame top={top}>
      <Pressable
        className={`${measures.photo} ${css.photo}`}
        style={photoSize(first, message.body, sizes)}
        accessibilityLabel={text.chat.photo}
        onPress={onOpenPhoto}
        {...photoMark(0)}
      >
        <PhotoImage {...{ path, url, previewPath }} preview={previewUrl} />
        {message.status === 'pending' && <PendingVeil />}
      </Pressable>
    </Frame>
  )
}

const Album: View = ({ message, text, sizes, top, onOpenAlbum }) => (
  <Frame top={top}>
    <PhotoAlbum
      photos={photosOf(message)}
      width={sizes.media?.box ?? sizes.content}
      pending={message.status === 'pending'}
      label={text.chat.photo}
      onOpen={onOpenAlbum}
    />
  </Frame>
)

const File: View = ({ message, first, filled, sizes, downloading, onOpenFile, onCancelUpload }) => (
  <FileBubble
    file={first}
    mine={filled}
    width={sizes.content}
    progress={message.uploadProgress}
    downloading={downloading}
    onOpen={onOpenFile}
    onCancel={onCancelUpload}
  />
)

function VideoFile({ file, text, sizes }: { file: Attachment; text: UiDictionary; sizes: BubbleSizes }) {
  const { bytes } = useFormat()
  const { height } = videoSize(file, false, { ...sizes, media: undefined })
  const size = file.size ? ` · ${bytes(file.size)}` : ''
  return (
    <div style={{ width: sizes.content, maxWidth: '100%' }}>
      <LaterTile icon="videocam" name={text.chat.videoTitle} width={sizes.content} height={height} />
      <FileName name={`${file.name ?? text.chat.fileTitle}${size}`} />
    </div>
  )
}

/** What shows a kind of media without a view of its feature; tiles stand for those that can't be played. */
const views: Record<MediaKind, View> = {
  viewOnce: ({ first, text, sizes }) => (
    <LaterTile
      icon="timer-outline"
      name={first.kind === 'video' ? text.vanish.viewOnceVideo : text.vanish.viewOncePhoto}
      width={Math.min(220, sizes.content - 40)}
      height={64}
    />
  ),
  album: Album,
  photo: Photo,
  videoNote: ({ text, sizes }) => {
    const side = noteSide(sizes)
    return <LaterTile icon="videocam" name={text.chat.videoNote} width={side} height={side} round />
  },
  gif: ({ first, text, sizes }) => (
    <LaterTile icon="film" name={text.chat.gif} {...videoSize(first, true, sizes)} />
  ),
  video: ({ first, text, sizes }) => (
    <LaterTile icon="videocam" name={text.chat.videoTitle} {...videoSize(first, false, sizes)} />
  ),
  music: File,
  videoFile: ({ first, text, sizes }) => <VideoFile file={first} text={text} sizes={sizes} />,
  file: File,
  voice: ({ text }) => <LaterTile icon="mic" name={text.chat.voiceMessage} width={190} height={44} />,
}

/** What a message shows of its attachments. */
export function Media({ kind, ...props }: Omit<MediaProps, 'first'> & { kind: MediaKind }) {
  const { text } = useI18n()
  const [first] = attachmentsOf(props.message)
  if (!first) return null
  const View = kinds[kind]
  return View ? <View {...props} first={first} /> : views[kind]({ ...props, first, text })
}
