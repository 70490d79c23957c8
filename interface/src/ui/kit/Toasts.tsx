/*
 * Draws nothing until an early toast is in the store, then mounts the lazily loaded host and keeps
 * it mounted from then on.
 */
import { useState } from 'react'
import { useStore } from '@/lib/store'
import { earlyToasts } from '@/lib/toast'
import { lazyView } from './lazy-view'

const ToastHost = lazyView(() => import('./ToastHost').then(({ ToastHost }) => ToastHost))

/** Loads with the first toast, if not before. */
export function Toasts() {
  const wanted = useStore(earlyToasts, ({ length }) => length > 0)
  const [met, meet] = useState(false)
  if (wanted && !met) meet(true)
  return met && <ToastHost />
}
