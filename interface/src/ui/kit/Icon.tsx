import type { CSSProperties } from 'react'
import { glyphs, type IconName } from './glyphs'
import styles from './Icon.module.css'

type Props = {
  name: IconName
  size?: number
  /** The text's colour when not given. */
  color?: string
  /** Says what the icon means where no text does; without it the icon is decoration. */
  accessibilityLabel?: string
  className?: string
  style?: CSSProperties
}

export function Icon({ name, size = 24, color, accessibilityLabel, className = '', style }: Props) {
  const drawing = glyphs[name]
  if (!drawing && import.meta.env.DEV)
    console.error(`No drawing for the icon "${name}": write its whole name out as a text where it is chosen.`)
  return (
    <svg
      className={`${styles.icon} ${className}`}
      style={color ? { color, ...style } : style}
      width={size}
      height={size}
      viewBox="0 0 512 512"
      role={accessibilityLabel ? 'img' : undefined}
      aria-label={accessibilityLabel}
      aria-hidden={!accessibilityLabel}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the drawings are files of our own build.
      dangerouslySetInnerHTML={{ __html: drawing ?? '' }}
    />
  )
}
