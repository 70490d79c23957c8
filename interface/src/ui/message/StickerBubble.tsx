import { useState } from 'react'
import { stickerSource } from '@/lib/media-kinds/sticker-source'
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
  const [broken, setBroken] = useState<string>()
  const source = stickerSource(id)
  const style = { width: size, height: size }
  if (source && broken !== source)
    return <StickerImage id={id} play={play} style={style} onError={() => setBroken(source)} />
  return (
    <span className={css.stickerEmoji} style={{ ...style, fontSize: Math.round(0.38 * size) }}>
      {emoji || '❓'}
    </span>
  )
}
