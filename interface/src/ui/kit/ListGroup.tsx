import { Children, type CSSProperties, Fragment, isValidElement, type ReactNode } from 'react'
import { Glass } from '@/ui/backdrop/Glass'
import styles from './ListGroup.module.css'
import { avatarSlot, ROW_INSET, SPACE_INK } from './list-metrics'
import { TabStop } from './TabStop'
import { useParagraphStyle } from './text-direction'

/** `space`: light on dark, for lists over the animated sky. */
export type ListTone = 'default' | 'space'

// Inherited by everything inside, which falls back to the palette where nothing is set.
const inks = {
  space: {
    '--ink-text': SPACE_INK.text,
    '--ink-muted': SPACE_INK.muted,
    '--ink-faint': SPACE_INK.faint,
    '--ink-line': SPACE_INK.line,
    '--ink-pressed': SPACE_INK.pressed,
    '--ink-danger': SPACE_INK.danger,
    '--ink-shadow': '0 1px 8px rgba(0,0,0,0.6)',
  },
  default: {
    '--ink-text': 'initial',
    '--ink-muted': 'initial',
    '--ink-faint': 'initial',
    '--ink-line': 'initial',
    '--ink-pressed': 'initial',
    '--ink-danger': 'initial',
    '--ink-shadow': 'initial',
  },
} satisfies Record<ListTone, object>

type Props = {
  children: ReactNode
  header?: ReactNode
  footer?: ReactNode
  footerTone?: 'danger'
  /** Where the separators begin. */
  inset?: number
  strong?: boolean
  /** Rows without a block of their own, in the colours of the list they stand in. */
  bare?: boolean
  tone?: ListTone
}

/** Rows in a rounded block, with a caption above and a footnote below. */
export function ListGroup({
  children,
  header,
  footer,
  footerTone,
  inset = ROW_INSET,
  strong,
  bare,
  tone = bare ? undefined : 'default',
}: Props) {
  const rows = Children.toArray(children).map((row, i) => (
    <Fragment key={isValidElement(row) ? row.key : i}>
      {i > 0 && <ListSeparator inset={inset} />}
      {row}
    </Fragment>
  ))
  return (
    <div className={styles.group} style={tone && (inks[tone] as CSSProperties)}>
      {header && <ListHeader>{header}</ListHeader>}
      {bare ? (
        <TabStop>{rows}</TabStop>
      ) : tone === 'space' ? (
        <TabStop className={styles.space} style={{ background: SPACE_INK.fill, borderColor: SPACE_INK.rim }}>
          {rows}
        </TabStop>
      ) : (
        <Glass strong={strong} className={styles.glass} contentClassName={styles.clip}>
          <TabStop>{rows}</TabStop>
        </Glass>
      )}
      {footer && <ListFooter tone={footerTone}>{footer}</ListFooter>}
    </div>
  )
}

type CaptionProps = { children: ReactNode; style?: CSSProperties }

/** `band`: a filled strip, for captions inside a long list. */
export function ListHeader({ children, band, style }: CaptionProps & { band?: boolean }) {
  const paragraph = useParagraphStyle()
  return (
    <h2 className={`${styles.header} ${band ? styles.band : ''}`} style={{ ...paragraph, ...style }}>
      {children}
    </h2>
  )
}

export function ListFooter({ children, tone, style }: CaptionProps & { tone?: 'danger' }) {
  const paragraph = useParagraphStyle()
  return (
    <div className={`${styles.footer} ${tone ? styles[tone] : ''}`} style={{ ...paragraph, ...style }}>
      {children}
    </div>
  )
}

export function ListSeparator({ inset = ROW_INSET }: { inset?: number }) {
  return <div className={styles.separator} style={{ marginLeft: inset }} />
}

type AvatarProps = { size: number; decorated?: boolean; children: ReactNode }

/** Holds an avatar at the start of a row. */
export function ListAvatar({ size, decorated, children }: AvatarProps) {
  const slot = avatarSlot(size, decorated)
  return (
    <span className={styles.avatar} style={{ width: slot, minHeight: slot }}>
      {children}
    </span>
  )
}
