import { StickerImage } from '@/ui/stickers/StickerImage'
import css from './media.module.css'
import { useStickerPicture } from './sticker-picture'

type Props = {
  id: string
  /** Stands for a sticker that is unknown or doesn't load. */
  emoji?: string | null
  size?: number
  /** As `StickerImage` has it. */
  play?: boolean
}

/** A sticker on its own. */
export function StickerBubble({ id, emoji, size = 148, play }: Props) {
  const { loads, onError } = useStickerPicture(id)
  const style = { width: size, height: size }
  if (loads) return <StickerImage id={id} play={play} style={style} onError={onError} />
  return (
    <span className={css.stickerEmoji} style={{ ...style, fontSize: Math.round(0.38 * size) }}>
      {emoji || '❓'}
    </span>
  )
}
