import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { lockSnapshot, useCloseOnLock } from '@/lib/lock/lock'
import { useStore } from '@/lib/store'
import { useFocused } from '@/router/router'
import { LockCover } from '@/ui/lock/LockCover'
import { Modal, type ModalProps } from './Modal'

/**
 * What happens when the app locks, or another screen comes over the one it stands in. Most sheets close; editors keep
 * their work until the app opens again, as does whatever opens meanwhile. `above` is for the lock screen's own.
 */
export type OnLock = 'close' | 'keep' | 'above'

type Props = Omit<ModalProps, 'resting'> & {
  lock?: OnLock
  /** In place of `onRequestClose` when the app locks. */
  onLock?: () => void
}

/**
 * Another screen comes over it: a call that is taken, or a link from outside. Answers whether the modal rests; one
 * that leads on by itself closes and fades as ever.
 */
function useCovered(visible: boolean, close?: () => void) {
  const covered = !useFocused()
  const [rests, rest] = useState(covered)
  if (visible && rests !== covered) rest(covered)
  const wasCovered = useRef(covered)
  const cover = useEffectEvent(() => {
    if (visible && covered && !wasCovered.current) close?.()
    wasCovered.current = covered
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each time
  useEffect(() => cover(), [covered])
  return rests
}

/** What every sheet, dialog, viewer and editor stands in. A chat has a dozen that are seldom opened. */
export function AppModal(props: Props) {
  const { visible = true } = props
  const [begun, begin] = useState(visible)
  if (visible && !begun) begin(true)
  return begun ? <Begun {...props} /> : null
}

function Begun({ lock = 'close', onLock, children, ...modal }: Props) {
  const { visible = true, onRequestClose } = modal
  const locked = useStore(lockSnapshot, ({ locked }) => locked)
  const covered = useStore(lockSnapshot, ({ covered }) => covered)
  const close = onLock ?? onRequestClose
  useCloseOnLock(visible && lock === 'close', close)
  const rests = useCovered(visible, lock === 'close' ? close : undefined)
  return (
    <Modal {...modal} resting={rests || (locked && lock !== 'above')}>
      {children}
      {covered && <LockCover />}
    </Modal>
  )
}
