import { StickerImage } from '@/ui/stickers/StickerImage'
import css from './media.module.css'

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
  const style = { width: size, height: size }
  const otherwise = (
    <span className={css.stickerEmoji} style={{ ...style, fontSize: Math.round(0.38 * size) }}>
      {emoji || '❓'}
    </span>
  )
  return <StickerImage {...{ id, play, style, otherwise }} />
}
