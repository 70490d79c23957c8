import type { ComponentProps, ReactNode } from 'react'
import { AppModal } from './AppModal'
import { SheetBackdrop, SheetColumn } from './sheet'

type Props = Pick<ComponentProps<typeof AppModal>, 'lock' | 'onLock' | 'onDismiss'> & {
  visible: boolean
  label?: string
  /** Escape, or a press beside the cards. */
  onClose: () => void
  /** Where it stands, if not in a column at the lower edge. */
  className?: string
  children: ReactNode
}

/** Cards that rise over the dimmed page. */
export function CardSheet({ label, onClose, className, children, ...modal }: Props) {
  return (
    <AppModal {...modal} transparent animationType="fade" accessibilityLabel={label} onRequestClose={onClose}>
      <SheetBackdrop onPress={onClose} />
      <SheetColumn className={className}>{children}</SheetColumn>
    </AppModal>
  )
}
