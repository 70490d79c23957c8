/*
 * Hands `scale` to the stylesheet as `--pressed-scale` and everything else to Pressable; a `style`
 * given by the caller is spread last and can override it.
 */
import type { CSSProperties } from 'react'
import { Pressable, type PressableProps } from './Pressable'
import styles from './ScalePressable.module.css'
import './springs.css'

/** Shrinks to `scale` while it is pressed. */
export function ScalePressable({
  scale = 0.93,
  className = '',
  style,
  ...rest
}: PressableProps & { scale?: number }) {
  return (
    <Pressable
      {...rest}
      className={`${styles.scales} ${className}`}
      style={{ '--pressed-scale': scale, ...style } as CSSProperties}
    />
  )
}
