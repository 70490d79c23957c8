import { type ReactNode, useEffect, useState } from 'react'
import { later } from '@/lib/timers'
import { useReduceMotion } from '@/theme/motion'
import css from './Stories.module.css'

const CLOSING_MS = 220

/** Slides open under what stands above it, and pushes down what is below. */
export function StoriesDrawer({ open, children }: { open: boolean; children: ReactNode }) {
  const still = useReduceMotion()
  const [there, setThere] = useState(open)
  const [first] = useState(open)
  // One that is open from the start stands there at once.
  const [moves, setMoves] = useState(false)
  if (open && !there) setThere(true)
  if (open !== first && !moves) setMoves(true)
  useEffect(() => {
    if (!open) return later(still ? 0 : CLOSING_MS, () => setThere(false))
  }, [open, still])
  if (!there) return null
  return (
    <div className={css.drawer} data-moves={moves || undefined} data-open={open || undefined} inert={!open}>
      <div className={css.clip}>{children}</div>
    </div>
  )
}
