/*
 * Sets seven still tangerines along the edges from a fixed table, without particles or loops. It
 * ignores the `scale` that it is given, since the widths follow `--z`, which already depends on
 * it.
 */
import styles from './TangerineScene.module.css'

/** Places as fractions of the scene, turns in degrees. */
const TANGERINES = [
  { x: 1, y: 0.21, size: 72, turn: 18 },
  { x: 0.02, y: 0.3, size: 66, turn: -24 },
  { x: 1, y: 0.45, size: 64, turn: 30 },
  { x: 0.01, y: 0.63, size: 70, turn: 10 },
  { x: 0.98, y: 0.8, size: 66, turn: -15 },
  { x: 0, y: 0.97, size: 84, turn: 28 },
  { x: 1, y: 1, size: 60, turn: -36, bare: true },
]

/** Tangerines at the edges; nothing moves. */
export function TangerineScene() {
  // The shift by -50% puts the centre of a fruit on its place, so at `x: 1` half of it hangs over
  // the right edge. `turn` doubles as the key and must stay unique.
  return (
    <div className={styles.content}>
      {TANGERINES.map(({ x, y, size, turn, bare }) => (
        <div
          key={turn}
          className={`${styles.tangerine} ${bare ? styles.bare : ''}`}
          style={{
            left: `${100 * x}%`,
            top: `${100 * y}%`,
            width: `calc(${size} * var(--z))`,
            transform: `translate(-50%, -50%) rotate(${turn}deg)`,
          }}
        />
      ))}
    </div>
  )
}
