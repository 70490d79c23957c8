import { type CSSProperties, useRef, useState } from 'react'
import { type AssetRecord, findSticker } from '@/lib/stickers/catalogue'
import { customStickerUri } from '@/lib/stickers/custom'
import { useLook } from '@/theme/appearance'
import { Picture } from '@/ui/kit/Picture'
import css from './stickers.module.css'

type Looks = {
  className?: string
  style?: CSSProperties
  /** Loads only near the window: for what stands there by the dozen. */
  lazy?: boolean
}

/** A picture of the catalogue. */
export const BuiltinImage = ({ source, ...looks }: Looks & { source: AssetRecord }) => (
  <Moving src={source.uri} {...looks} />
)

type Own = Looks & {
  onError?: () => void
  /** Whether one that somebody made moves; without it the person's setting says so. */
  play?: boolean
}

/** A sticker's picture; nothing when nobody knows it. */
export function StickerImage({ id, play, ...rest }: Own & { id: string }) {
  const builtin = findSticker(id)
  if (builtin) return <Moving src={builtin.source.uri} {...rest} />
  const src = customStickerUri(id)
  return src ? <Custom src={src} play={play} {...rest} /> : null
}

type Shown = Looks & { src: string; onError?: () => void }

function Custom({ play, ...rest }: Own & Shown) {
  const autoplay = useLook('gifAutoplay')
  return (play ?? autoplay) ? <Moving {...rest} /> : <Still {...rest} />
}

const Moving = ({ lazy, className = '', ...rest }: Shown) => (
  <Picture {...rest} className={`${css.sticker} ${className}`} loading={lazy ? 'lazy' : undefined} />
)

/** Its first frame. */
function Still({ src, lazy, className = '', style, onError }: Shown) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [drawn, setDrawn] = useState<string>()
  function draw(image: HTMLImageElement) {
    const area = canvas.current!
    const { naturalWidth, naturalHeight } = image
    const { clientWidth, clientHeight } = area
    area.width = Math.round(clientWidth * devicePixelRatio) || naturalWidth
    area.height = Math.round(clientHeight * devicePixelRatio) || naturalHeight
    const scale = Math.min(area.width / naturalWidth, area.height / naturalHeight)
    const [width, height] = [naturalWidth * scale, naturalHeight * scale]
    const pen = area.getContext('2d')
    pen?.drawImage(image, (area.width - width) / 2, (area.height - height) / 2, width, height)
    setDrawn(src)
  }
  return (
    <span className={`${css.still} ${className}`} style={style}>
      <canvas ref={canvas} />
      {drawn !== src && (
        <Picture
          key={src}
          src={src}
          loading={lazy ? 'lazy' : undefined}
          onLoad={({ currentTarget }) => draw(currentTarget)}
          onError={onError}
        />
      )}
    </span>
  )
}
