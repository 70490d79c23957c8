import type { ReactNode } from 'react'
import { useStartI18n } from '@/i18n/start'
import { goBack } from '@/router/back'
import styles from './headers.module.css'
import { Icon } from './Icon'
import { Pressable } from './Pressable'
import { Txt } from './Txt'

type Props = {
  title?: string
  /** Colour of the title and the way back. */
  tint?: string
  tight?: boolean
  right?: ReactNode
  onBack?: () => void
  /** Names a cross in place of the arrow. */
  close?: string
}

/** The header of a screen that was pushed. */
export function NavHeader({ title, tint = 'var(--text)', tight = false, right, onBack, close }: Props) {
  const { text } = useStartI18n()
  return (
    <header
      className={`${styles.header} ${styles.pushed} ${tight ? styles.tight : ''}`}
      style={{ color: tint }}
    >
      <Pressable
        className={styles.back}
        hitSlop={8}
        accessibilityLabel={close ?? text.invite.back}
        onPress={() => (onBack ? onBack() : goBack())}
      >
        <Icon name={close ? 'close' : 'chevron-back'} size={26} />
      </Pressable>
      {title && (
        <Txt className={styles.title} variant="headline" role="heading" aria-level={1} numberOfLines={1}>
          {title}
        </Txt>
      )}
      <span className={styles.spacer} />
      {right}
    </header>
  )
}
