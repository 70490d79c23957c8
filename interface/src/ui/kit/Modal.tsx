import { type CSSProperties, memo, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { later } from '@/lib/timers'
import styles from './Modal.module.css'
import { ModalContext } from './modal-stack'
import { StopContext } from './stop-context'
import { useDialog } from './use-dialog'

const LEAVING_MS = { none: 0, fade: 200, slide: 300, pop: 140 }

export type ModalProps = {
  visible?: boolean
  /** Out of the way for a while, and then back as it was. */
  resting?: boolean
  /** Shows the page behind it. */
  transparent?: boolean
  animationType?: keyof typeof LEAVING_MS
  /** Escape. The modal stays until `visible` says otherwise. */
  onRequestClose?: () => void
  /** It has left the screen. */
  onDismiss?: () => void
  accessibilityLabel?: string
  /** Shows nothing of the chats, and stands above their veil. */
  apart?: boolean
  children?: ReactNode
}

/** A layer over everything, which takes the keyboard until it closes. Sheets and viewers use `AppModal`. */
export function Modal({ visible = true, onDismiss, ...rest }: ModalProps) {
  const [there, setThere] = useState(visible)
  if (visible && !there) setThere(true)
  if (!there) return null
  const leave = () => {
    setThere(false)
    onDismiss?.()
  }
  return createPortal(<Layer {...rest} visible={visible} onLeft={leave} />, document.body)
}

type LayerProps = Omit<ModalProps, 'onDismiss'> & { visible: boolean; onLeft: () => void }

function Layer(props: LayerProps) {
  const {
    visible,
    resting = false,
    transparent,
    animationType = 'none',
    accessibilityLabel,
    apart,
    children,
  } = props
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })
  // What is inside mounts into an open dialog: a closed one can neither be measured nor take the focus.
  const { dialog, opening } = useDialog({ visible, resting, close: () => latest.current.onRequestClose?.() })
  useLayoutEffect(() => {
    // By timer: a hidden window runs no transition, and somebody may wait for the end.
    if (!visible) return later(LEAVING_MS[animationType], () => latest.current.onLeft())
  }, [visible, animationType])

  const looks = [
    styles.modal,
    styles[animationType],
    !transparent && styles.opaque,
    resting && styles.resting,
  ]
  return (
    <dialog
      ref={dialog}
      className={looks.filter(Boolean).join(' ')}
      style={{ '--leaving': `${LEAVING_MS[animationType]}ms` } as CSSProperties}
      // Escape is ours alone: the browser's own closes in the end even when the close is refused.
      closedby="none"
      aria-modal={(visible && !resting) || undefined}
      aria-label={accessibilityLabel}
      data-apart={apart}
      inert={!visible}
      tabIndex={-1}
    >
      {opening > 0 && (
        <Content key={opening} live={visible}>
          <ModalContext value={dialog}>
            <StopContext value={null}>{children}</StopContext>
          </ModalContext>
        </Content>
      )}
    </dialog>
  )
}

/** While it fades, a modal shows what it showed last, though its owner has let go of it. */
const Content = memo(
  ({ children }: { live: boolean; children: ReactNode }) => children,
  (_, next) => !next.live,
)
