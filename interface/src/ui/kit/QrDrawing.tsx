import { encode } from 'uqr'
import type { QrProps } from './QrCode'
import styles from './QrCode.module.css'

export function QrDrawing({ text, children }: QrProps) {
  // What is covered in the middle has to be made good by the rest.
  const { data, size } = encode(text, { ecc: children ? 'H' : 'M', border: 0 })
  const dots = data.flatMap((row, y) => row.map((dark, x) => (dark ? `M${x} ${y}h1v1h-1z` : '')))
  return (
    <>
      <svg
        viewBox={`0 0 ${size} ${size}`}
        role="img"
        aria-label={text}
        shapeRendering="crispEdges"
        className={styles.code}
      >
        <path d={dots.join('')} />
      </svg>
      {children && <div className={styles.middle}>{children}</div>}
    </>
  )
}
