import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useStore } from '@/lib/store'
import { useFocused } from '@/router/router'
import { topModal } from '@/ui/kit/modal-stack'
import measures from './metrics.module.css'
import css from './Veil.module.css'

/** Hides the chat, and the whole window while a viewer or a sheet is open: those lie over the chat. */
export function Veil({ children }: { children: ReactNode }) {
  const veil = useRef<HTMLDivElement>(null)
  const top = useStore(topModal)
  const modal = useFocused() ? top : null
  useLayoutEffect(() => {
    const node = veil.current!
    // Beneath a call that rings it stays where it is.
    if (!modal || modal.dataset.apart) return
    node.hidePopover?.()
    node.showPopover?.()
  }, [modal])
  return (
    <div ref={veil} className={`${measures.veil} ${css.veil}`} popover={modal ? 'manual' : undefined}>
      {children}
    </div>
  )
}
