import { lockSnapshot, useCloseOnLock } from '@/lib/lock/lock'
import { useStore } from '@/lib/store'
import { LockCover } from '@/ui/lock/LockCover'
import { Modal, type ModalProps } from './Modal'

/**
 * What happens when the app locks. Most sheets close; editors keep their work until the app opens again, as does
 * whatever opens meanwhile. `above` is for the lock screen's own.
 */
export type OnLock = 'close' | 'keep' | 'above'

type Props = Omit<ModalProps, 'resting'> & {
  lock?: OnLock
  /** In place of `onRequestClose` when the app locks. */
  onLock?: () => void
}

/** What every sheet, dialog, viewer and editor stands in. */
export function AppModal({ lock = 'close', onLock, children, ...modal }: Props) {
  const { visible = true, onRequestClose } = modal
  const locked = useStore(lockSnapshot, ({ locked }) => locked)
  const covered = useStore(lockSnapshot, ({ covered }) => covered)
  useCloseOnLock(visible && lock === 'close', onLock ?? onRequestClose)
  return (
    <Modal {...modal} resting={locked && lock !== 'above'}>
      {children}
      {covered && <LockCover />}
    </Modal>
  )
}
