import type { CSSProperties } from 'react'
import { stickerSource } from '@/lib/media-kinds/sticker-source'
import type { AssetRecord } from '@/lib/stickers/catalogue'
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
  <Sticker src={source.uri} {...looks} />
)

/** A sticker's picture; nothing when nobody knows it. */
export function StickerImage({ id, ...rest }: Looks & { id: string; onError?: () => void }) {
  const source = stickerSource(id)
  return source ? <Sticker src={source} {...rest} /> : null
}

const Sticker = ({
  lazy,
  className = '',
  ...rest
}: Looks & {
  src: string
  onError?: () => void
}) => <Picture {...rest} className={`${css.sticker} ${className}`} loading={lazy ? 'lazy' : undefined} />
