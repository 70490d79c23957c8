import type { CSSProperties } from 'react'
import styles from './Skeleton.module.css'

type Props = {
  height?: number | string
  width?: number | string
  radius?: number | string
  style?: CSSProperties
}

/** Stands where something is about to appear. */
export function Skeleton({ height = 16, width = '100%', radius = 'var(--radius-xs)', style }: Props) {
  return <span className={styles.skeleton} style={{ height, width, borderRadius: radius, ...style }} />
}

type RowProps = { size?: number; slot?: number; minHeight?: number }

/** A list row about to appear; `slot` is the width of the box that holds its avatar. */
export function RowSkeleton({ size = 50, slot = size, minHeight = 60 }: RowProps) {
  return (
    <div className={styles.row} style={{ minHeight }} aria-hidden>
      <span className={styles.slot} style={{ width: slot }}>
        <Skeleton height={size} width={size} radius="50%" />
      </span>
      <span className={styles.lines}>
        <Skeleton height={14} width="45%" />
        <Skeleton height={12} width="75%" />
      </span>
    </div>
  )
}

/** A screen or pane whose content is still on its way. */
export const ComingRows = () => (
  <div aria-busy>
    {Array.from({ length: 6 }, (_, i) => (
      <RowSkeleton key={i} />
    ))}
  </div>
)
