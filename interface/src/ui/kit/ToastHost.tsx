import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { setToastHost, type ToastRequest } from '@/lib/toast'
import { topModal } from './modal-stack'
import { Pressable } from './Pressable'
import styles from './ToastHost.module.css'

const SHOWN_MS = 5_000
const LEAVING_MS = 200

/** `entrance` tells one toast from the next; a toast that only changes its text keeps it. */
type Toast = { request: ToastRequest; entrance: number; leaving: boolean }

function useToast() {
  const [toast, setToast] = useState<Toast | null>(null)
  const shown = useRef<Toast | null>(null)
  const waiting = useRef<ToastRequest[]>([])
  const stopTimer = useRef<() => void>(undefined)

  const draw = (next: Toast | null) => {
    shown.current = next
    setToast(next)
  }
  const end = () => {
    draw(null)
    const next = waiting.current.shift()
    if (next) show(next)
  }
  const hide = () => {
    stopTimer.current?.()
    if (shown.current) draw({ ...shown.current, leaving: true })
    stopTimer.current = later(LEAVING_MS, end)
  }
  const show = (request: ToastRequest | null) => {
    const now = shown.current
    const same = now !== null && request?.id !== undefined && now.request.id === request.id
    if (request?.patient && now && !same) {
      waiting.current = [...waiting.current.filter(({ id }) => id !== request.id), request]
      return
    }
    stopTimer.current?.()
    if (!request) return end()
    const entrance = (now?.entrance ?? 0) + (same && !now.leaving ? 0 : 1)
    draw({ request, entrance, leaving: false })
    if (!request.sticky) stopTimer.current = later(SHOWN_MS, hide)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: both work on refs and setters alone.
  useEffect(() => {
    setToastHost(show)
    const stopForgetting = onAccountLeft(() => {
      waiting.current = []
      show(null)
    })
    return () => {
      setToastHost(null)
      stopForgetting()
      stopTimer.current?.()
    }
  }, [])
  return { toast, hide }
}

/** Shows one toast at a time near the bottom of the window. */
export function ToastHost() {
  const { toast, hide } = useToast()
  const action = toast?.request.action
  const entrance = toast?.entrance
  const layer = useRef<HTMLDivElement>(null)
  const drawn = useRef<number>(undefined)
  // A modal makes all else dead.
  const modal = useStore(topModal)
  // Some browsers of early 2024 know no popovers.
  // biome-ignore lint/correctness/useExhaustiveDependencies: in another modal it is another element
  useLayoutEffect(() => {
    if (entrance === undefined) return
    const node = layer.current!
    node.showPopover?.()
    // It moved on into another modal, and was there before.
    if (entrance === drawn.current)
      for (const motion of node.getAnimations?.({ subtree: true }) ?? []) motion.finish()
    drawn.current = entrance
    return () => node.hidePopover?.()
  }, [entrance, modal])
  const view = (
    <div ref={layer} popover="manual" className={styles.layer} role="status">
      {toast && (
        <div key={toast.entrance} className={`${styles.toast} ${toast.leaving ? styles.leaving : ''}`}>
          <span className={styles.text}>{toast.request.text}</span>
          {action && (
            <Pressable
              className={styles.action}
              hitSlop={8}
              onPress={() => {
                hide()
                action.onPress()
              }}
            >
              {action.label}
            </Pressable>
          )}
        </div>
      )}
    </div>
  )
  return modal ? createPortal(view, modal) : view
}
