import type { ReactNode } from 'react'
import { Icon } from '@/ui/kit/Icon'
import { SPACE_INK } from '@/ui/kit/list-metrics'
import { Screen } from '@/ui/kit/Screen'
import { Txt } from '@/ui/kit/Txt'
import { SpaceBackdrop } from './backdrop/SpaceBackdrop'
import css from './profile.module.css'

type Props = {
  title: string
  /** The orbit that is worn, whose sky stands behind all. */
  orbit?: string | null
  onClose?: () => void
  children: ReactNode
}

/** The frame of both profiles, as a screen or as a pane. */
export const ProfileFrame = ({ title, orbit, onClose, children }: Props) => (
  <Screen
    title={title}
    tint={orbit ? SPACE_INK.text : undefined}
    backdrop={<SpaceBackdrop decoration={orbit} />}
    onClose={onClose}
  >
    <div className={`${css.profile} ${orbit ? css.space : ''}`}>{children}</div>
  </Screen>
)

type HeadProps = {
  avatar: ReactNode
  name: string
  /** Beside the name. */
  marks: ReactNode
  /** Under it. */
  children: ReactNode
  /** Each part comes in after the one before. */
  enters?: boolean
}

/** Who it is. */
export const ProfileHead = ({ avatar, name, marks, children, enters }: HeadProps) => (
  <div className={`${css.head} ${enters ? css.enters : ''}`}>
    {avatar}
    <div className={css.name}>
      <Txt variant="title" role="heading" aria-level={2} numberOfLines={2}>
        {name}
      </Txt>
      {marks}
    </div>
    {children}
  </div>
)

/** What a press on the row does: copy, or lead out. */
export const RowSign = ({ name, label }: { name: 'copy-outline' | 'open-outline'; label?: string }) => (
  <Icon name={name} size={18} color="var(--ink-faint, var(--text-faint))" accessibilityLabel={label} />
)
