import { useEffect, useRef, useState } from 'react'
import { useStore } from '@/lib/store'
import { LockCover, LockShield, lockSnapshot, onLockEngaged } from '@/ui/lock/lock'
import { Modal, type ModalProps } from './Modal'

type Props = ModalProps & {
  /** What happens when the app locks: most sheets close; editors keep their work behind the lock screen. */
  lock?: 'close' | 'keep'
  /** In place of `onRequestClose` when the app locks. */
  onLock?: () => void
}

/** What every sheet, dialog, viewer and editor stands in. */
export function AppModal({ lock = 'close', onLock, visible = true, children, ...modal }: Props) {
  const { on, locked, covered, call } = useStore(lockSnapshot)
  const [caught, setCaught] = useState(false)
  if (caught && !(visible && locked)) setCaught(false)

  const close = useRef<() => void>(undefined)
  useEffect(() => {
    close.current = lock === 'close' ? (onLock ?? modal.onRequestClose) : undefined
  })
  useEffect(() => {
    if (!visible) return
    return onLockEngaged(() => {
      setCaught(true)
      close.current?.()
    })
  }, [visible])

  const shielded = on && locked && !call && (lock === 'keep' || caught)
  return (
    <Modal {...modal} visible={visible}>
      {children}
      {shielded ? <LockShield /> : on && covered && <LockCover />}
    </Modal>
  )
}
