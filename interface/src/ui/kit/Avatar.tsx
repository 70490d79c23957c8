import type { CSSProperties, ReactNode } from 'react'
import { useAvatarPhoto } from '@/lib/avatar-trouble'
// Marks the page where avatars have corners.
import '@/lib/layout'
import styles from './Avatar.module.css'
import { Icon } from './Icon'
import { Picture } from './Picture'

type Props = {
  /** As a rule the initials. */
  label: string
  color: string
  url?: string | null
  size?: number
  online?: boolean
  group?: boolean
  channel?: boolean
  saved?: boolean
  /** Sets it apart from what it overlaps. */
  ring?: boolean
  /** Lies over the picture, cut to its shape. */
  children?: ReactNode
}

/** The picture of a person or a chat, or what stands for it until it has arrived. */
export function Avatar({
  label,
  color,
  url,
  size = 52,
  online,
  group,
  channel,
  saved,
  ring,
  children,
}: Props) {
  const { photo, pending, onLoad, onError } = useAvatarPhoto(url)
  const icon = saved ? 'bookmark' : channel ? 'megaphone' : group ? 'people' : null
  const measures = {
    '--size': `${size}px`,
    '--corner': `${Math.round(0.28 * size)}px`,
    '--dot': `${Math.max(11, Math.round(0.26 * size))}px`,
  } as CSSProperties
  return (
    <span className={styles.avatar} style={measures}>
      <span
        className={`${styles.shape} ${ring ? styles.ring : ''}`}
        style={{ background: color }}
        data-contrast="colours"
      >
        {(!photo || pending) && (
          <span className={styles.placeholder} data-initials={icon ? undefined : label} aria-hidden>
            {icon && <Icon name={icon} size={0.46 * size} />}
          </span>
        )}
        {photo && <Picture className={styles.photo} src={photo} onLoad={onLoad} onError={onError} />}
        {children}
      </span>
      {online && <span className={styles.dot} />}
    </span>
  )
}
