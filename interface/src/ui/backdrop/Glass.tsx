import type { CSSProperties, HTMLAttributes, Ref } from 'react'
import styles from './Glass.module.css'

/** Whether panels are made of the system's own glass; here they never are. */
export const LIQUID = false

type Props = HTMLAttributes<HTMLDivElement> & {
  /** Corner radius in pixels. */
  radius?: number
  /** A denser fill. */
  strong?: boolean
  /** A small shadow. */
  soft?: boolean
  contentClassName?: string
  contentStyle?: CSSProperties
  /** Strength of the blur, 0 to 100. */
  intensity?: number
  ref?: Ref<HTMLDivElement>
}

/**
 * A frosted panel over whatever lies behind it. To fade it, fade the panel itself: inside an element that
 * is half transparent it has nothing to blur.
 */
export function Glass({
  radius,
  strong = false,
  soft = false,
  intensity,
  className = '',
  style,
  contentClassName = '',
  contentStyle,
  children,
  ...rest
}: Props) {
  const own: Record<string, string> = {}
  if (radius !== undefined) own.borderRadius = `${radius}px`
  if (intensity !== undefined) own['--blur'] = `${intensity / 5}px`
  return (
    <div
      data-contrast="edge"
      {...rest}
      className={`${styles.glass} ${strong ? styles.strong : ''} ${soft ? styles.soft : ''} ${className}`}
      style={{ ...own, ...style }}
    >
      <div className={`${styles.content} ${contentClassName}`} style={contentStyle}>
        {children}
      </div>
    </div>
  )
}
