import type { ReactNode } from 'react'
import { Icon } from '@/ui/kit/Icon'
import css from './SampleBubble.module.css'

type Props = {
  mine?: boolean /** Stands at its end, with the ticks of one's own. */
  time?: string
  children: ReactNode
}

/** A message as chats show it, in the size and with the corners that hold where it stands. */
export const SampleBubble = ({ mine = false, time, children }: Props) => (
  <div className={`${css.bubble} ${mine ? css.mine : ''}`} data-contrast="edge">
    {children}
    {time && (
      <span className={css.time}>
        {time}
        {mine && <Icon name="checkmark-done" size={13} />}
      </span>
    )}
  </div>
)
