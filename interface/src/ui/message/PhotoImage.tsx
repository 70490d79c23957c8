import { type CSSProperties, useState } from 'react'
import { usePhotoUri } from '@/lib/media/photos'
import { Picture } from '@/ui/kit/Picture'
import css from './media.module.css'

type Props = {
  /** Where the photo is stored, and its address. */
  path?: string
  url?: string
  /** The same of its small preview. */
  previewPath?: string
  preview?: string
  /** Wants the photo itself, not only its preview. */
  full?: boolean
  /** Before others that load. */
  priority?: boolean
  /** Loads only near the window: for photos that stand there by the dozen. */
  lazy?: boolean
  resizeMode?: 'cover' | 'contain'
  onSize?: (width: number, height: number) => void
  className?: string
  style?: CSSProperties
}

/** A photo of a message: its preview while that is enough, or until the photo is there. */
export function PhotoImage(props: Props) {
  const { path = null, url, previewPath, preview, full = false, priority = full } = props
  const { lazy, resizeMode = 'cover', onSize, className = '', style } = props
  const [broken, setBroken] = useState<string>()
  const hasPreview = Boolean(previewPath && preview) && broken !== previewPath
  const small = usePhotoUri(previewPath ?? null, hasPreview ? preview : null, { first: true })
  const large = usePhotoUri(path, url, { download: full || !hasPreview, first: priority })
  const shown = large ?? small
  const [first, setFirst] = useState(shown)
  if (!first && shown) setFirst(shown)
  if (!shown) return <span className={`${css.picture} ${className}`} style={style} />
  return (
    <Picture
      key={shown}
      className={`${css.picture} ${shown === first ? '' : css.fades} ${className}`}
      style={{
        objectFit: resizeMode,
        // Seen until the photo itself has arrived.
        ...(large &&
          small && { background: `center / ${resizeMode} no-repeat url(${JSON.stringify(small)})` }),
        ...style,
      }}
      src={shown}
      loading={lazy ? 'lazy' : undefined}
      onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) => {
        if (width && height) onSize?.(width, height)
      }}
      onError={() => {
        if (!large) setBroken(previewPath)
      }}
    />
  )
}
