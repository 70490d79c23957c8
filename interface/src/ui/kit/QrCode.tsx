import type { ReactNode } from 'react'
import { lazyView } from './lazy-view'
import styles from './QrCode.module.css'

export type QrProps = {
  text: string
  /** Of the code alone: the white paper around it is 16 points wider on every side. */
  size: number
  /** Stands in the middle, at most a quarter as wide as the code. */
  children?: ReactNode
}

const Drawing = lazyView<QrProps>(async () => (await import('./QrDrawing')).QrDrawing)

/** A text for other phones to scan: dark on white in every scheme, or many scanners fail. */
export const QrCode = (props: QrProps) => (
  <div className={styles.paper} style={{ width: props.size, height: props.size }} data-contrast="colours">
    <Drawing {...props} />
  </div>
)
