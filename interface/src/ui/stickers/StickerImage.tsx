import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react'
import { onNetworkBack } from '@/lib/net-wake'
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
  id: string
  /** Whether one that somebody made moves; without it the person's setting says so. */
  play?: boolean
  /** Stands for one that nobody knows, or that doesn't load. */
  otherwise?: ReactNode
}

/** A sticker's picture. One that didn't load is tried again when the network is back. */
export function StickerImage({ id, play, otherwise = null, ...looks }: Own) {
  const [broken, setBroken] = useState<string>()
  useEffect(() => (broken ? onNetworkBack(() => setBroken(undefined)) : undefined), [broken])
  const builtin = findSticker(id)
  const src = builtin?.source.uri ?? customStickerUri(id)
  if (!src || src === broken) return otherwise
  const shown = { ...looks, src, onError: () => setBroken(src) }
  return builtin ? <Moving {...shown} /> : <Custom {...shown} play={play} />
}

type Shown = Looks & { src: string; onError?: () => void }

function Custom({ play, ...rest }: Shown & Pick<Own, 'play'>) {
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
