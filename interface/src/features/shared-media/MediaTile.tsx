/*
 * Draws one pressable grid cell for a photo or a film. A photo is handed to PhotoImage with its
 * full and its preview sources; other media get VideoCell, which puts a play mark and the running
 * time with the poster, if there is one.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { Attachment } from '@/lib/messenger/records/message'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { PhotoImage } from '@/ui/message/PhotoImage'
import css from './shared-media.module.css'

/** A photo or a film among others. */
export function MediaTile({ media, onPress }: { media: Attachment; onPress: () => void }) {
  const { chat } = useI18n().text
  const { path, url, previewPath, previewUrl } = media
  const isPhoto = media.kind === 'image'
  return (
    <Pressable
      className={css.tile}
      accessibilityLabel={isPhoto ? chat.photo : chat.playVideo}
      onPress={() => onPress()}
    >
      {isPhoto ? (
        <PhotoImage {...{ path, url, previewPath }} preview={previewUrl} />
      ) : (
        <VideoCell video={media} />
      )}
    </Pressable>
  )
}

function VideoCell({ video: { posterUrl, durationMs = 0 } }: { video: Attachment }) {
  const { callDuration } = useFormat()
  // An unknown length counts as 0, and less than half a second rounds to 0; both leave the time
  // out. 61500 ms shows as 62 seconds.
  const seconds = Math.round(durationMs / 1000)
  return (
    <>
      {posterUrl && <Picture className={css.poster} src={posterUrl} />}
      <span className={css.play}>
        <Icon name="play" size={13} />
      </span>
      {seconds > 0 && <span className={css.time}>{callDuration(seconds)}</span>}
    </>
  )
}
