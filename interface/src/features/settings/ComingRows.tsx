import type { ReactNode } from 'react'
import { TabStop } from '@/ui/kit/TabStop'
import css from './settings.module.css'

/** Groups that come and go with what is pressed in them: the keyboard then goes on beside the row that is gone. */
export const ComingRows = ({ children }: { children: ReactNode }) => (
  <TabStop className={css.groups}>{children}</TabStop>
)
