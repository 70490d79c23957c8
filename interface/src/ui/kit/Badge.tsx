/*
 * Small marks: an unread count, capped as a text and hidden at zero or below, and a plain label.
 */
import styles from './Badge.module.css'

type Props = { count: number; tone?: 'brand' | 'muted' | 'accent'; className?: string }

/**
 * 99 stays "99", 100 becomes "99+".
 */
export const badgeText = (count: number) => (count > 99 ? '99+' : String(count))

/** How many are unread; nothing when there are none. */
export function Badge({ count, tone = 'brand', className = '' }: Props) {
  if (count <= 0) return null
  return (
    <span className={`${styles.badge} ${styles[tone]} ${className}`} data-contrast="edge">
      {badgeText(count)}
    </span>
  )
}

export function AdultBadge({ label }: { label: string }) {
  return <span className={styles.adult}>{label}</span>
}
