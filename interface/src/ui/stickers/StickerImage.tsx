import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react'
import { gifReactionUri, isGifReaction } from '@/lib/gifs/reaction'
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

/** The address of a picture that didn't load, until the network is back. */
function useBroken() {
  const [broken, setBroken] = useState<string>()
  useEffect(() => (broken ? onNetworkBack(() => setBroken(undefined)) : undefined), [broken])
  return [broken, setBroken] as const
}

/** A picture of the catalogue. */
export function BuiltinImage({
  source: { uri },
  otherwise = null,
  ...looks
}: Looks & { source: AssetRecord; otherwise?: ReactNode }) {
  const [broken, setBroken] = useBroken()
  return uri === broken ? otherwise : <Moving {...looks} src={uri} onError={() => setBroken(uri)} />
}

type Own = Looks & {
  /** Of a sticker, or of a GIF that stands as a reaction. */
  id: string
  /** Whether it moves, unless it is a built-in one; without it the person's setting says so. */
  play?: boolean
  /** Stands for one that nobody knows, or that doesn't load. */
  otherwise?: ReactNode
}

/** Whatever can stand where a sticker stands. */
export function StickerImage({ id, play, otherwise = null, ...looks }: Own) {
  const [broken, setBroken] = useBroken()
  const autoplay = useLook('gifAutoplay')
  const moves = play ?? autoplay
  const builtin = findSticker(id)
  const src = builtin?.source.uri ?? gifReactionUri(id, !moves) ?? customStickerUri(id)
  if (!src || src === broken) return otherwise
  const Shown = builtin || moves || isGifReaction(id) ? Moving : Still
  return <Shown {...looks} src={src} onError={() => setBroken(src)} />
}

type Shown = Looks & { src: string; onError?: () => void }

const Moving = ({ lazy, className = '', ...rest }: Shown) => (
  <Picture {...rest} className={`${css.sticker} ${className}`} loading={lazy ? 'lazy' : undefined} />
)

/** The first frame of a moving picture, which no browser can stop. */
export function Still({ src, lazy, className = '', style, fills, onError }: Shown & { fills?: boolean }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [drawn, setDrawn] = useState<string>()
  function draw(image: HTMLImageElement) {
    const area = canvas.current!
    const { naturalWidth, naturalHeight } = image
    const { clientWidth, clientHeight } = area
    area.width = Math.round(clientWidth * devicePixelRatio) || naturalWidth
    area.height = Math.round(clientHeight * devicePixelRatio) || naturalHeight
    const scales = [area.width / naturalWidth, area.height / naturalHeight]
    const scale = fills ? Math.max(...scales) : Math.min(...scales)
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
