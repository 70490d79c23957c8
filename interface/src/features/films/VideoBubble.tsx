/*
 * Shows a film's poster with its length and a save button, or the upload's progress while it is
 * being sent. A press looks up a working address and puts the film into a store. In a chat that
 * store belongs to the chat, which draws the player; elsewhere the bubble has its own store and
 * draws the player itself.
 */
import { useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { liveFileUrl } from '@/lib/backend/files'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { boundedWait } from '@/lib/timers'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { useFilmNow } from './film-now'
import css from './films.module.css'
import { OpenFilm } from './OpenFilm'
import { Uploading } from './Uploading'

const LINK_MS = 2500

/** Counts the presses: the film of an earlier one doesn't take the place of a later one's. */
let asked = 0

type Props = {
  video: Attachment
  size: { width: number; height: number }
  message?: MessageView
  /** The part that has been sent; below 1 it is still on its way. */
  progress?: number
  onCancel?: () => void
  onSave?: () => void
  onShowInChat?: () => void
}

/** A film's picture; a press plays it over the whole window. */
export function VideoBubble(props: Props) {
  const { video, size, message, progress = 1, onCancel, onSave, onShowInChat } = props
  const { chat } = useI18n().text
  const { callDuration } = useFormat()
  const { now, own } = useFilmNow()
  // Without a known length no time is drawn; 61,900 ms count as 61 whole seconds.
  const { url, posterUrl, durationMs } = video
  const uploading = progress < 1
  const [opening, setOpening] = useState(false)

  async function open() {
    // Shared by all bubbles: if film A is pressed and then B, A holds 1 while `asked` is 2, so A's
    // late answer opens nothing.
    const mine = ++asked
    setOpening(true)
    const live = await boundedWait(liveFileUrl(url), LINK_MS)
    // Comes before the check, so that a bubble whose press was overtaken loses its spinner too.
    setOpening(false)
    // Without a live address the message's own is tried.
    if (mine === asked) now.set({ uri: live ?? url, message, onSave, onShowInChat })
  }
  return (
    <div className={css.video} style={size}>
      <Pressable
        className={css.open}
        accessibilityLabel={chat.playVideo}
        disabled={uploading}
        onPress={() => void open()}
      >
        {posterUrl && <Picture className={css.poster} src={posterUrl} />}
        {!uploading && (
          <span className={css.play}>{opening ? <Spinner /> : <Icon name="play" size={26} />}</span>
        )}
      </Pressable>
      {!uploading && durationMs ? (
        <span className={css.time}>{callDuration(Math.floor(durationMs / 1000))}</span>
      ) : null}
      {!uploading && onSave && (
        <Pressable className={css.corner} accessibilityLabel={chat.saveVideo} hitSlop={6} onPress={onSave}>
          <Icon name="download-outline" size={16} />
        </Pressable>
      )}
      {uploading && <Uploading progress={progress} onCancel={onCancel} />}
      {own && <OpenFilm now={now} />}
    </div>
  )
}
