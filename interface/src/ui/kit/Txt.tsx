import type { HTMLAttributes, Ref } from 'react'
import styles from './Txt.module.css'

export type TxtVariant =
  | 'display'
  | 'title'
  | 'headline'
  | 'body'
  | 'bodyStrong'
  | 'callout'
  | 'calloutStrong'
  | 'caption'
  | 'overline'

export type TxtTone = 'default' | 'muted' | 'faint' | 'accent' | 'danger' | 'positive' | 'inverse'

type Props = HTMLAttributes<HTMLElement> & {
  variant?: TxtVariant
  tone?: TxtTone
  /** Longer text ends in an ellipsis. 0: no limit. */
  numberOfLines?: number
  ref?: Ref<HTMLSpanElement>
}

/** A block of text; inside another `Txt` it runs along with it. */
export function Txt({
  variant = 'body',
  tone = 'default',
  numberOfLines = 0,
  className = '',
  style,
  ...rest
}: Props) {
  const limit = numberOfLines === 1 ? styles.line : numberOfLines > 1 ? styles.lines : ''
  return (
    <span
      {...rest}
      className={`${styles.txt} ${styles[variant]} ${styles[tone]} ${limit} ${className}`}
      style={numberOfLines > 1 ? { WebkitLineClamp: numberOfLines, ...style } : style}
    />
  )
}
