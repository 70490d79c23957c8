import { useState } from 'react'
import css from './reactions.module.css'

/** The key grows with every shot. */
export type Shot = { key: number; emoji: string }

/** The emoji of a quick reaction rises from the message and is gone. */
export function QuickBurst({ shot: { key, emoji } }: { shot: Shot }) {
  const [over, setOver] = useState<number>()
  if (over === key) return null
  return (
    <span key={key} className={css.burst} aria-hidden onAnimationEnd={() => setOver(key)}>
      {emoji}
    </span>
  )
}
