import type { ReactNode } from 'react'
import { GuardedTexts } from '@/ui/text/guarded'
import { ScreenGuard } from './Guard'
import css from './Protected.module.css'

/** What a chat shows in other places, kept there as in a protected chat: it can't be selected, copied or photographed. */
export const Protected = ({ on, children }: { on: boolean; children: ReactNode }) => (
  <GuardedTexts value={on}>
    <div className={`${css.around} ${on ? css.guarded : ''}`}>{children}</div>
    <ScreenGuard on={on} />
  </GuardedTexts>
)
