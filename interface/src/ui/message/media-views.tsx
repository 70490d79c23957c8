/*
 * Draws what a message shows of its attachments. `Media` takes the first attachment and looks for
 * a view in the shared `kinds`, then in the table here. Photos and albums get a frame that reaches
 * the bubble's edges, files and songs share one row, and video notes and voice messages get a tile
 * of fixed shape.
 */
import type { ReactNode } from 'react'
import type { UiDictionary } from '@/i18n/dictionary'
import { useI18n } from '@/i18n/i18n'
import { attachmentsOf, photosOf } from '@/lib/media-kinds/photos'
import measures from '@/ui/chat/metrics.module.css'
import { Pressable } from '@/ui/kit/Pressable'
import type { MediaKind } from './bubble-kind'
import { noteSide, photoSize } from './bubble-sizes'
import { FileBubble } from './FileBubble'
import { kinds, type MediaProps } from './kinds'
import { LaterTile } from './LaterTile'
import css from './media.module.css'
import { PendingVeil, PhotoAlbum, photoMark } from './PhotoAlbum'
import { PhotoImage } from './PhotoImage'

/**
 * Called by `Media` as plain functions, so they must not use hooks; that is why `text` is handed
 * in.
 */
type View = (props: MediaProps & { text: UiDictionary }) => ReactNode

/** Reaches to the bubble's edges. */
const Frame = ({ top, children }: { top: boolean; children: ReactNode }) => (
  <div className={`${measures.media} ${css.frame} ${top ? measures.mediaTop : ''}`}>{children}</div>
)

/**
 * The message's body counts as the caption: from 140 characters on, a 100 × 1000 strip is shaped
 * 3:4 instead of 1:2.
 */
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

/**
 * The width is the same expression that `bubbleLimit` has for an album. Change both together, or
 * the album and its bubble no longer fit.
 */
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

/**
 * `mine` follows `filled` and not `message.mine`, so the row goes by the bubble it stands in.
 */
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

/** What shows a kind of media that no feature has a view for; tiles stand for those that can't be played. */
const views: { [Kind in MediaKind]?: View } = {
  album: Album,
  photo: Photo,
  // A square of 60% of the chat's width, at most 236: a chat of 380 gives 228.
  videoNote: ({ text, sizes }) => {
    const side = noteSide(sizes)
    return <LaterTile icon="videocam" name={text.chat.videoNote} width={side} height={side} round />
  },
  music: File,
  file: File,
  voice: ({ text }) => <LaterTile icon="mic" name={text.chat.voiceMessage} width={190} height={44} />,
}

/** What a message shows of its attachments. */
export function Media({ kind, ...props }: Omit<MediaProps, 'first'> & { kind: MediaKind }) {
  // The hook stands before the early return, so that it runs even for a message without
  // attachments. A kind that neither `kinds` nor the table knows, such as 'gif' before its feature
  // has registered, draws nothing.
  const { text } = useI18n()
  const [first] = attachmentsOf(props.message)
  if (!first) return null
  const View = kinds[kind]
  return View ? <View {...props} first={first} /> : views[kind]?.({ ...props, first, text })
}
