/*
 * Draws a video as a single labelled image: its poster if it has one, with a GIF mark or a play
 * icon.
 */
import type { CSSProperties } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isGif, isVideoNote } from '@/lib/media-kinds/media-kinds'
import type { Attachment } from '@/lib/messenger/records/message'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import css from './FilmStill.module.css'

/** A film where nothing plays: a still picture that says what it is. */
export function FilmStill({
  video,
  ...size
}: { video: Attachment } & Pick<CSSProperties, 'width' | 'height'>) {
  const { chat } = useI18n().text
  // The label asks for a video note first, the mark only for a GIF. So a video note has the play
  // icon and the round shape, a GIF its name in letters, and anything else the general title.
  const [round, gif] = [isVideoNote(video), isGif(video)]
  const label = round ? chat.videoNote : gif ? chat.gif : chat.videoTitle
  return (
    <span className={`${css.film} ${round ? css.round : ''}`} style={size} role="img" aria-label={label}>
      {video.posterUrl && <Picture className={css.poster} src={video.posterUrl} />}
      {gif ? (
        <span className={css.gif}>{chat.gif}</span>
      ) : (
        <span className={css.play}>
          <Icon name="play" size={22} />
        </span>
      )}
    </span>
  )
}
