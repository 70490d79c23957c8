import styles from './Badge.module.css'

/** How many are unread; nothing when there are none. */
export function Badge({ count, tone = 'brand' }: { count: number; tone?: 'brand' | 'muted' | 'accent' }) {
  if (count <= 0) return null
  return <span className={`${styles.badge} ${styles[tone]}`}>{count > 99 ? '99+' : count}</span>
}

export function AdultBadge({ label }: { label: string }) {
  return <span className={styles.adult}>{label}</span>
}
