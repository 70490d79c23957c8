/*
 * Draws a song in a message: a play button, its name, a line below and a button at the end. The
 * line below is the file's status until the song is the player's current one and the file isn't
 * busy; then `Progress` takes over and follows the clock. The end button cancels an upload while
 * one runs, and saves the file once the message is sent.
 */
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { FileName, useFileStatus } from '@/ui/message/FileBubble'
import type { MediaProps } from '@/ui/message/kinds'
import { songTitle } from './items'
import { PlayButton } from './PlayButton'
import css from './playback.module.css'
import { playback, playbackClock } from './playing'

/**
 * Hours appear only when there are some, and every part but the first gets two digits. 65.9
 * seconds become 0, 1, 5 and read 1:05; 3725 become 1, 2, 5 and read 1:02:05. Below zero reads
 * 0:00.
 */
function timeOf(seconds: number) {
  const whole = Math.max(0, Math.floor(seconds))
  const parts = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  const shown = parts[0] ? parts : parts.slice(1)
  return shown.map((part, n) => (n ? String(part).padStart(2, '0') : part)).join(':')
}

/** The only part that moves with the player. */
function Progress({ size }: { size: string }) {
  const { position, duration } = useStore(playbackClock)
  // The position may run past the duration, so it is held to it; that way neither the bar nor the
  // time overshoots. While the duration is unknown, the bar is empty and the size is shown instead
  // of a time.
  const at = duration > 0 ? Math.min(position, duration) : position
  return (
    <>
      <div className={css.track} data-contrast="share">
        <span style={{ width: `${duration > 0 ? (100 * at) / duration : 0}%` }} />
      </div>
      <Txt variant="caption" tone="muted" numberOfLines={1}>
        {duration > 0 ? `${timeOf(at)} / ${timeOf(duration)}` : size}
      </Txt>
    </>
  )
}

export function MusicBubble(props: MediaProps) {
  const { message, first, filled, sizes, downloading, onPlay, onSaveFile, onCancelUpload } = props
  const { id, status, uploadProgress } = message
  const { chat, chats } = useI18n().text
  // True for a paused song as well, so its progress stays visible.
  const active = useStore(playback, ({ current }) => current?.id === id)
  const { busy, uploading, line } = useFileStatus(first, uploadProgress, downloading)
  // Both states hide the save button. Playing is stricter about one only: a `pending` song can't
  // be played, a `failed` one can.
  const pending = status === 'pending' || status === 'failed'
  // `||` and not `??`, so that an empty title also falls back.
  const title = songTitle(first.name ?? '') || chats.previewFile
  return (
    <div className={`${css.song} ${filled ? css.filled : ''}`} style={{ width: sizes.content }}>
      <PlayButton
        id={id}
        title={title}
        className={css.songPlay}
        waits={uploading}
        onPress={status === 'pending' ? undefined : onPlay}
      />
      <span className={css.songWords}>
        <FileName name={title} />
        {active && !busy ? (
          <Progress size={line} />
        ) : (
          <Txt variant="caption" tone="muted" numberOfLines={1}>
            {line}
          </Txt>
        )}
      </span>
      {uploading && onCancelUpload ? (
        <Pressable className={css.end} accessibilityLabel={chat.cancelUpload} onPress={onCancelUpload}>
          <Icon name="close" size={20} />
        </Pressable>
      ) : (
        !pending &&
        onSaveFile && (
          <Pressable
            className={css.end}
            hitSlop={8}
            accessibilityLabel={chat.saveFile}
            onPress={() => {
              // The button stays in place while the file is busy, and a press then does nothing.
              if (!busy) onSaveFile()
            }}
          >
            <Icon name="arrow-down-circle-outline" size={24} />
          </Pressable>
        )
      )}
    </div>
  )
}
