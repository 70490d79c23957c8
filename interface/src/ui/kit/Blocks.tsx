/*
 * Plain building blocks for a page: a card, a caption and a dividing line, each styled by its
 * class plus what the caller passes.
 */
import type { CSSProperties, ReactNode } from 'react'
import styles from './Blocks.module.css'
import { useParagraphStyle } from './text-direction'

type BlockProps = { children: ReactNode; style?: CSSProperties }

export function Card({ children, style, padded = true }: BlockProps & { padded?: boolean }) {
  return (
    <div className={`${styles.card} ${padded ? styles.padded : ''}`} style={style}>
      {children}
    </div>
  )
}

/** A caption over a block that is not a list. */
export function SectionLabel({ children, style }: BlockProps) {
  const paragraph = useParagraphStyle()
  // The caller's style is spread last, so it wins over the paragraph's.
  return (
    <div className={styles.label} style={{ ...paragraph, ...style }}>
      {children}
    </div>
  )
}

export function Divider({ inset = 0 }: { inset?: number }) {
  // A bare number counts as pixels.
  return <div className={styles.divider} style={{ marginLeft: inset }} />
}
