import css from './reactions.module.css'

/** The key grows with every shot. */
export type Shot = { key: number; emoji: string }

/** The emoji of a quick reaction rises from the message and is gone. */
export const QuickBurst = ({ shot }: { shot: Shot | null }) =>
  shot && (
    <span key={shot.key} className={css.burst} aria-hidden>
      {shot.emoji}
    </span>
  )
