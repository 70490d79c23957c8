/*
 * Draws one circle in a fixed box of 20 units, scaled to `size` and hidden from screen readers.
 */
import styles from './Spinner.module.css'

/** Turns in the text's colour. */
export function Spinner({ size = 20, color }: { size?: number; color?: string }) {
  return (
    <svg
      className={styles.spinner}
      style={{ color }}
      width={size}
      height={size}
      viewBox="0 0 20 20"
      aria-hidden
    >
      <circle cx="10" cy="10" r="8" />
    </svg>
  )
}
