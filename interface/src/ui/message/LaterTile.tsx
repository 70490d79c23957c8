import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import css from './media.module.css'

type Props = { icon: IconName; name: string; width: number; height: number; round?: boolean }

/** Stands for what the app can't show yet, at its size. */
export function LaterTile({ icon, name, width, height, round }: Props) {
  const flat = height < 80
  return (
    <div
      className={`${css.tile} ${flat ? css.flat : ''} ${round ? css.round : ''}`}
      style={{ width, height }}
    >
      <Icon name={icon} size={flat ? 24 : 32} />
      {name}
    </div>
  )
}
