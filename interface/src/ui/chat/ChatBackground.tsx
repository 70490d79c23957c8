import { memo } from 'react'
import { useStore } from '@/lib/store'
import { wallpaper } from '@/lib/wallpaper/wallpaper'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import css from './ChatBackground.module.css'

type Props = {
  /** Small previews draw the theme's picture smaller. */
  scale?: number
}

/** The picture behind messages. It lies under all else in its parent, which needs `isolation: isolate`. */
export const ChatBackground = memo(function ChatBackground({ scale }: Props) {
  const chosen = useStore(wallpaper)
  if (chosen.kind === 'default') return <Backdrop scale={scale} />
  if (chosen.kind === 'photo')
    return (
      <div className={`${css.ground} ${css.veiled}`} data-wallpaper>
        <img className={css.photo} src={chosen.uri} alt="" />
      </div>
    )
  const [top, bottom] = chosen.preset.colors
  return (
    <div className={css.ground} style={{ background: `linear-gradient(${top}, ${bottom})` }} data-wallpaper />
  )
})
