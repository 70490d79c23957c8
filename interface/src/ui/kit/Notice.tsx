import type { ReactNode } from 'react'
import type { IconName } from './glyphs'
import { Icon } from './Icon'
import styles from './Notice.module.css'

type Props = { icon: IconName; children: ReactNode; tone?: 'quiet' | 'danger' }

/** A line under a header about the state of what is below. */
export function Notice({ icon, children, tone = 'quiet' }: Props) {
  return (
    <div className={`${styles.notice} ${styles[tone]}`}>
      <Icon name={icon} size={15} />
      <span className={styles.text}>{children}</span>
    </div>
  )
}
