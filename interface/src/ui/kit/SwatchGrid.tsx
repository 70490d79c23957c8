import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import styles from './SwatchGrid.module.css'
import { TabStop } from './TabStop'

const SIZE = 44
const LEAST_GAP = 8
const GAP = 12

/** Between swatches in a row this wide, so that a full row spans it. */
function swatchGap(width: number): number {
  const columns = Math.max(1, Math.floor((width + LEAST_GAP) / (SIZE + LEAST_GAP)))
  return width > 0 && columns > 1 ? Math.floor((width - columns * SIZE) / (columns - 1)) : GAP
}

/** `swatch` for each choice in a grid, `lock` for the badge of one that isn't open yet. */
export const swatchStyles = styles

/** Things to choose by their looks, side by side. */
export function SwatchGrid({ children }: { children: ReactNode }) {
  const grid = useRef<HTMLDivElement>(null)
  const [gap, setGap] = useState(GAP)
  useLayoutEffect(() => {
    const box = grid.current!
    const measure = () => {
      const { paddingLeft, paddingRight } = getComputedStyle(box)
      setGap(swatchGap(box.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)))
    }
    const watch = new ResizeObserver(measure)
    watch.observe(box)
    measure()
    return () => watch.disconnect()
  }, [])
  return (
    <TabStop
      ref={grid}
      className={styles.grid}
      style={{ '--gap': `${gap}px` } as CSSProperties}
      data-contrast="colours"
    >
      {children}
    </TabStop>
  )
}
