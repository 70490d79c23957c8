/*
 * Draws the small picture of a quoted message as a square, in one of three ways chosen by the
 * thumb's `kind`. Stickers are fitted in whole, and photos go through `PhotoImage` with their
 * preview.
 */
import { Picture } from '@/ui/kit/Picture'
import css from './media.module.css'
import { PhotoImage } from './PhotoImage'
import type { QuoteThumb } from './quotes'

export function QuoteThumbView({ thumb, size = 34 }: { thumb: QuoteThumb; size?: number }) {
  const style = { width: size, height: size }
  if (thumb.kind === 'sticker')
    return <Picture className={css.sticker} style={{ ...style, objectFit: 'contain' }} src={thumb.source} />
  if (thumb.kind === 'poster')
    return (
      <Picture className={`${css.thumb} ${thumb.round ? css.round : ''}`} style={style} src={thumb.uri} />
    )
  // Past the two returns above, only the kind that carries a `photo` is left.
  const { path, url, previewPath, previewUrl } = thumb.photo
  return (
    <PhotoImage className={css.thumb} style={style} {...{ path, url, previewPath }} preview={previewUrl} />
  )
}
