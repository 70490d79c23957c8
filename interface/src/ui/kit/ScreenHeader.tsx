/*
 * Puts the title, as the page's first-level heading, between two optional slots; an empty slot
 * adds no element of its own.
 */
import type { ReactNode } from 'react'
import styles from './headers.module.css'
import { Txt } from './Txt'

/** The title row of a tab screen. */
export function ScreenHeader({ title, left, right }: { title: string; left?: ReactNode; right?: ReactNode }) {
  return (
    <header className={`${styles.header} ${styles.screen}`}>
      {left}
      <div className={styles.area}>
        <Txt variant="display" role="heading" aria-level={1} numberOfLines={1}>
          {title}
        </Txt>
      </div>
      {right}
    </header>
  )
}
