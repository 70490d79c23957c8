import { useState } from 'react'
import { lockSnapshot, useCloseOnLock } from '@/lib/lock/lock'
import { useStore } from '@/lib/store'
import { useFocused } from '@/router/router'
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

/** A call that is taken, or a notification that is pressed, comes over the screen and what it has open. */
function useCovered(visible: boolean) {
  const covered = !useFocused()
  const [rests, rest] = useState(covered)
  // One that closes as it leads on fades as ever.
  if (visible && rests !== covered) rest(covered)
  return rests
}

/** What every sheet, dialog, viewer and editor stands in. */
export function AppModal({ lock = 'close', onLock, children, ...modal }: Props) {
  const { visible = true, onRequestClose } = modal
  const locked = useStore(lockSnapshot, ({ locked }) => locked)
  const covered = useStore(lockSnapshot, ({ covered }) => covered)
  const rests = useCovered(visible)
  useCloseOnLock(visible && lock === 'close', onLock ?? onRequestClose)
  return (
    <Modal {...modal} resting={rests || (locked && lock !== 'above')}>
      {children}
      {covered && <LockCover />}
    </Modal>
  )
}
