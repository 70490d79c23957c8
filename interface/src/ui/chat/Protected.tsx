import type { ReactNode } from 'react'
import { GuardedTexts } from '@/ui/text/guarded'
import { ScreenGuard } from './Guard'
import css from './Protected.module.css'

type Props = { on: boolean; children: ReactNode }

/** Texts of a protected chat in another place: they can be neither selected nor copied there. */
export const ProtectedTexts = ({ on, children }: Props) => (
  <GuardedTexts value={on}>
    <div className={`${css.around} ${on ? css.guarded : ''}`}>{children}</div>
  </GuardedTexts>
)

/** And what stands there can't be photographed. Where the window can't be kept out of screenshots a veil covers all around. */
export const Protected = ({ on, children }: Props) => (
  <>
    <ProtectedTexts on={on}>{children}</ProtectedTexts>
    <ScreenGuard on={on} />
  </>
)
