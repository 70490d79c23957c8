import type { IconName } from './glyphs'
import { Icon } from './Icon'
import { TILE } from './list-metrics'
import { Spinner } from './Spinner'
import styles from './Tile.module.css'

/** The coloured square with an icon at the start of a row. */
export function Tile({ icon, tint, loading }: { icon: IconName; tint: string; loading?: boolean }) {
  return (
    <span className={styles.tile} style={{ width: TILE, height: TILE, background: tint }}>
      {loading ? <Spinner size={16} /> : <Icon name={icon} size={18} />}
    </span>
  )
}
